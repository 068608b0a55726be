import { useRouter } from 'expo-router'
import { startTransition, useCallback, useRef, useState } from 'react'
import { eachWhenIdle } from '@/platform/idle'
import { pickFile } from '@/platform/pickedFile'
import { usePageEffect } from '@/ui/pageOpening'
import { useEditionId } from '@/w40k/data/edition'
import { getEditionFactions } from '@/w40k/data/registry'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { unitNamesOf } from '@/w40k/sharing/import/findUnits'
import {
  brokenFileProblem,
  followLink,
  type ImportResult,
  ROSTER_FILE_ENDINGS,
  ROSTER_FILE_TYPES,
  readPasted,
  readPickedFile,
  readScanned,
} from './readImport'
import { showLeftOutUnits } from './tellLeftOut'

const TYPING_PAUSE_MS = 300

/** Reads text, codes and files that the player provides, and imports one list. */
export function useListImport() {
  const router = useRouter()
  const edition = useEditionId()
  const importRoster = useRosters((state) => state.importRoster)
  const [text, setText] = useState('')
  const [reading, setReading] = useState<ImportResult>({ kind: 'nothing' })
  /** The text that was read last. While it differs from `text`, the preview is out of date. */
  const [readText, setReadText] = useState('')
  const open = useRef(true)
  const imported = useRef(false)

  const finish = useCallback(
    (roster: Roster, leftOut: readonly string[] = []) => {
      if (imported.current || !open.current) return
      imported.current = true
      const id = importRoster(roster)
      router.replace({ pathname: '/roster/[id]', params: { id } })
      showLeftOutUnits(leftOut)
    },
    [importRoster, router],
  )

  /** Shows what was read, or imports it if it needs no preview. `wanted` tells whether the result is still needed. */
  const take = useCallback(
    async (found: ImportResult, source: 'paste' | 'scan', wanted: () => boolean = () => true) => {
      if (!wanted()) return
      if (found.kind === 'list') finish(found.roster, found.leftOut)
      // In a transition, since a long preview takes a while.
      startTransition(() => setReading(found.kind === 'list' ? { kind: 'nothing' } : found))
      if (found.kind === 'link') await take(await followLink(found.id, edition, source), source, wanted)
    },
    [edition, finish],
  )

  usePageEffect(() => {
    open.current = true
    return () => {
      open.current = false
    }
  }, [])

  // Prepare the unit names of all factions: a unit that the list's own faction doesn't have is looked up in the others.
  usePageEffect(() => eachWhenIdle(getEditionFactions(edition), unitNamesOf), [edition])

  usePageEffect(() => {
    let wanted = true
    const read = async () => {
      await take(await readPasted(text, edition), 'paste', () => wanted)
      if (wanted) startTransition(() => setReadText(text))
    }
    if (!text.trim()) setReading({ kind: 'nothing' })
    const timer = text.trim() ? setTimeout(read, TYPING_PAUSE_MS) : undefined
    return () => {
      wanted = false
      clearTimeout(timer)
    }
  }, [text, edition, take])

  const tell = (message?: string) =>
    setReading((now) => {
      if (now.kind === 'preview') return { ...now, message }
      return message === undefined ? { kind: 'nothing' } : { kind: 'problem', message }
    })
  const dropProblem = () => tell()

  return {
    text,
    setText,
    reading,
    isReading: text.trim() !== '' && text !== readText,
    finish,
    tell,
    dropProblem,
    /** Reads a scanned code. Returns whether it was meant for this page. */
    scanned(code: string): boolean {
      const found = readScanned(code, edition)
      if (found) void take(found, 'scan')
      return found !== undefined
    },
    async pick() {
      dropProblem()
      try {
        const file = await pickFile(ROSTER_FILE_TYPES, ROSTER_FILE_ENDINGS)
        if (file) setReading(await readPickedFile(file, edition))
      } catch {
        setReading(brokenFileProblem())
      }
    },
  }
}
