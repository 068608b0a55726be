import { createContext, type ReactNode, use, useMemo, useState } from 'react'
import { View } from 'react-native'
import { memberMarkRef } from '@/w40k/battle/rules/sheetMarks'
import type { ShownDatasheet } from './sheet'

// Which members of the unit are shown as destroyed.

const NOBODY: ReadonlySet<number> = new Set()

interface Dimmed {
  /** Indexes of the members that are marked as destroyed on this sheet only, and not in the battle. */
  members: ReadonlySet<number>
  toggle: (at: number) => void
}

export const DimmedContext = createContext<Dimmed>({ members: NOBODY, toggle: () => {} })

/** The members marked as destroyed on this sheet only. Reset when the sheet shows another unit. */
export function useDimmedMembers(unit: string): Dimmed {
  const [dimmed, setDimmed] = useState({ unit, members: NOBODY })
  const members = dimmed.unit === unit ? dimmed.members : NOBODY
  return useMemo(
    () => ({
      members,
      toggle(at) {
        const others = [...members].filter((member) => member !== at)
        setDimmed({ unit, members: new Set(members.has(at) ? others : [...members, at]) })
      },
    }),
    [unit, members],
  )
}

export const markedUnitOf = ({ view, play }: ShownDatasheet, at: number) =>
  memberMarkRef(view.members[at]!, play.list)

/**
 * Whether the battle can record that the unit at index `at` is destroyed. Units that aren't from an army list have no
 * id for this.
 */
export const canRecordDestruction = (sheet: ShownDatasheet, at: number): boolean =>
  sheet.play.writes && markedUnitOf(sheet, at).uid !== undefined

export function useDestroyedMembers(sheet: ShownDatasheet): (at: number) => boolean {
  const { members } = use(DimmedContext)
  return (at) => {
    const dead = sheet.play.reads && Boolean(sheet.view.members[at]?.dead)
    return dead || (!canRecordDestruction(sheet, at) && members.has(at))
  }
}

/** Dims its children without changing the layout. */
export const Faded = ({ when, children }: { when: boolean; children: ReactNode }) => (
  <View style={{ maxWidth: '100%', opacity: when ? 0.32 : 1 }}>{children}</View>
)
