import { createContext, use, useMemo } from 'react'
import type { BySide, Side } from '@/battle/sides'
import type { SectionProps as PropsOfSection } from '@/battle/TrackerSections'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette } from '@/theme/tokens'
import { opponentAccentOnPage } from '@/w40k/battle/sideAccents'
import { NAMED, playerNames, sideNames } from './names'
import { useSession, useSessionFields } from './useSession'

/** A side as the screen names and colours it. */
export interface SideLook {
  name: string
  accent: string
  bright: string
}

/** What the sections of a tracker have in common: whom they tell apart, and the round that is looked at. */
export interface TrackerView {
  sides: BySide<SideLook>
  /** The opposing player alone, also where two play together. */
  opponentName: string
  viewed: number
  /** The round being played. */
  round: number
  isPast: boolean
  showRound: (round: number) => void
  /** Asks before the battle ends with its last turn. */
  askEnd: () => void
  /** For turning off the scrolling of the page. */
  onDragging?: (dragging: boolean) => void
}

/** Reaches what shows the round past the page, which another round doesn't draw anew. */
export const ViewContext = createContext<TrackerView | null>(null)

export function useView(): TrackerView {
  const view = use(ViewContext)
  if (!view) throw new Error('useView must be used within a page of the tracker')
  return view
}

export const turnTitle = (sides: BySide<SideLook>, activeTurn: Side): string =>
  activeTurn === 'me' ? tr('Your Turn') : tr('{oppTeam}’s Turn', { oppTeam: sides.opponent.name })

export type SectionProps = PropsOfSection<TrackerView>

/** What one side scores in the round that is looked at. */
export interface SideProps {
  side: Side
  view: TrackerView
  /** Its points are entered on this phone. */
  editable: boolean
}

type Actions = Pick<TrackerView, 'showRound' | 'askEnd' | 'onDragging'>

export function useTrackerView(viewed: number, { showRound, askEnd, onDragging }: Actions): TrackerView {
  const { faction } = useFactionTheme()
  const { accent, accentBright } = faction
  const fallback = Palette.textSecondary
  const round = useSession((session) => session.round)
  const battle = useSessionFields(...NAMED, 'opponentArmy')
  // biome-ignore lint/correctness/useExhaustiveDependencies: the live palette gives another colour in another mode
  const players = useMemo(() => {
    const names = sideNames(battle)
    const theirs = opponentAccentOnPage(battle, accent, fallback)
    return {
      sides: {
        me: { name: names.me, accent, bright: accentBright },
        opponent: { name: names.opponent, accent: theirs.accent, bright: theirs.bright },
      },
      opponentName: playerNames(battle).opponent,
    }
  }, [battle, accent, accentBright, fallback])
  return useMemo(
    () => ({ ...players, viewed, round, isPast: viewed < round, showRound, askEnd, onDragging }),
    [players, viewed, round, showRound, askEnd, onDragging],
  )
}
