import { useLocalSearchParams, useRouter } from 'expo-router'
import { useCallback, useMemo, useReducer, useRef, useState } from 'react'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { DocumentView } from '@/platform/DocumentView'
import { useMarkNetworkBusy } from '@/platform/networkIdle'
import { EDITION_NAMES } from '@/prefs/editions'
import { lastSystem, rememberSystem, systemOfEdition, systemOffered } from '@/prefs/gameSystems'
import { AccentButton } from '@/ui/AccentButton'
import { EmptyState } from '@/ui/EmptyState'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { usePageFaction } from '@/ui/usePageFaction'
import { datasheetsProblem, runWithDatasheetsOf, useDatasheetsOf } from '@/w40k/data/downloads'
import { useEdition } from '@/w40k/data/edition'
import { editionReady, rosterEdition } from '@/w40k/data/registry'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { rosterToText } from '@/w40k/lists/rules/listText'
import {
  compactToRoster,
  decodeRosterShare,
  otherEditionCodeMessage,
  shareEditionOf,
} from '@/w40k/lists/shareCode'
import { unitsLeftOut } from '@/w40k/sharing/import/codedArmy'
import {
  type ListPointer,
  linkProblem,
  readListPointer,
  resolveShortLink,
  SHORT_ID_RE,
} from '@/w40k/sharing/listLinks'
import { prettySheetDocument } from '@/w40k/sharing/paper/sharePdf'
import { showLeftOutUnits } from '../import/tellLeftOut'

type Opened =
  | { kind: 'list'; roster: Roster; leftOut: string[] }
  | {
      kind: 'problem'
      message: string
      /** Whether another attempt may help. */
      passing?: boolean
    }

const deadLink = (): Opened => ({
  kind: 'problem',
  message: linkProblem('dead'),
})

async function readCode(text: string): Promise<Opened> {
  const code = decodeRosterShare(text)
  if (!code) return deadLink()
  const edition = shareEditionOf(code)
  const offered = systemOffered(systemOfEdition(edition))
  if (!editionReady(edition) && !offered)
    return { kind: 'problem', message: otherEditionCodeMessage(edition, offered) }
  try {
    return await runWithDatasheetsOf(code, edition, () => {
      const roster = compactToRoster(code)
      return { kind: 'list', roster, leftOut: unitsLeftOut(code, roster) }
    })
  } catch (error) {
    return { kind: 'problem', message: datasheetsProblem(error, edition), passing: true }
  }
}

async function openPointer(pointer: ListPointer | null): Promise<Opened> {
  if (!pointer) return deadLink()
  if (pointer.kind === 'code') return readCode(pointer.code)
  const answer = await resolveShortLink(pointer.id)
  if ('code' in answer) return readCode(answer.code)
  return { kind: 'problem', message: linkProblem(answer.error), passing: answer.error === 'offline' }
}

/** The list that the page's URL names: by the id of a short link, or after the "#". */
function useListPointer(): ListPointer | null {
  const { id, '#': rest = '' } = useLocalSearchParams<{ id?: string; '#'?: string }>()
  return useMemo(() => {
    if (id === undefined) return readListPointer(`#${rest}`)
    const short = id.toUpperCase()
    return SHORT_ID_RE.test(short) ? { kind: 'short', id: short } : null
  }, [id, rest])
}

/** The page behind a link to a list. The list is only imported if the visitor asks for it. */
export function SharedListScreen() {
  const pointer = useListPointer()
  const [opened, setOpened] = useState<Opened>()
  const [attempts, tryAgain] = useReducer((made: number) => made + 1, 0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: load the list again at each attempt
  usePageEffect(() => {
    let wanted = true
    setOpened(undefined)
    void openPointer(pointer).then((found) => {
      if (wanted) setOpened(found)
    })
    return () => {
      wanted = false
    }
  }, [pointer, attempts])
  useMarkNetworkBusy(!opened)
  if (opened?.kind === 'list') return <SharedList {...opened} />
  return (
    <Screen>
      <ScreenHeader title={tr('Shared List')} />
      {opened ? (
        <EmptyState accent title={tr('No List Here')} text={opened.message}>
          {opened.passing && <AccentButton fullWidth title={tr('Try Again')} onPress={tryAgain} />}
        </EmptyState>
      ) : (
        <Text tone="muted">{tr('Opening the list…')}</Text>
      )}
    </Screen>
  )
}

function SharedList({ roster, leftOut }: { roster: Roster; leftOut: string[] }) {
  const router = useRouter()
  const { importRoster, loaded } = useRosters((state) => ({
    importRoster: state.importRoster,
    loaded: state.loaded,
  }))
  const { edition: shown, setEdition } = useEdition()
  const edition = rosterEdition(roster)
  const faction = tg(roster.factionName)
  const version = useDatasheetsOf(edition)
  // biome-ignore lint/correctness/useExhaustiveDependencies: names change once their translations have loaded
  const write = useCallback(
    () => runWithDatasheetsOf(roster, edition, () => prettySheetDocument(roster)),
    [roster, edition, version],
  )
  usePageFaction(roster.factionId)
  const taken = useRef(false)
  const take = () => {
    if (taken.current) return
    taken.current = true
    // Switch a visitor who hasn't chosen a game yet to the list's edition: the newest one, shown by default, doesn't
    // include the list.
    if (edition !== shown && !lastSystem()) {
      rememberSystem(systemOfEdition(edition).id)
      setEdition(edition)
    }
    router.replace({ pathname: '/roster/[id]', params: { id: importRoster(roster) } })
    showLeftOutUnits(leftOut)
  }
  return (
    <Screen>
      <ScreenHeader
        // Name the list's edition if a different one is selected, since the imported list is only shown in its own.
        overline={edition === shown ? faction : `${faction} · ${tr(EDITION_NAMES[edition])}`}
        title={tg(roster.name)}
      />
      <AccentButton fullWidth disabled={!loaded} title={tr('Import This List')} onPress={take} />
      <DocumentView title={roster.name} write={write} testID="shared-list">
        <Panel>
          <Text selectable>{rosterToText(roster, { localized: true })}</Text>
        </Panel>
      </DocumentView>
    </Screen>
  )
}
