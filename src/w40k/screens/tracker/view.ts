import { createContext, use, useMemo } from 'react'
import type { BySide, Side } from '@/battle/sides'
import type { SectionProps as PropsOfSection } from '@/battle/TrackerSections'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette } from '@/theme/tokens'
import { opponentAccentOnPage } from '@/w40k/battle/sideAccents'
import { PLAYER_NAME_FIELDS, playerNames, sideNames } from './names'
import { useBattleSession, useBattleSessionFields } from './useSession'

/** Name and colours of a side, as the screen shows them. */
export interface SideLook {
  name: string
  accent: string
  bright: string
}

/** What all sections of a tracker need: the names and colours of the sides, and the viewed round. */
export interface TrackerView {
  sides: BySide<SideLook>
  /** The opponent's own name, without their teammate's. */
  opponentName: string
  viewed: number
  /** The round being played. */
  round: number
  isPast: boolean
  showRound: (round: number) => void
  /** Asks the player to confirm the end of the battle. */
  askEnd: () => void
  /** Called when a drag begins and ends, so that the page doesn't scroll during it. */
  onDragging?: (dragging: boolean) => void
}

/** Passes the view to the parts that show the round, without re-rendering the page when another round is viewed. */
export const ViewContext = createContext<TrackerView | null>(null)

export function useTrackerViewContext(): TrackerView {
  const view = use(ViewContext)
  if (!view) throw new Error('useTrackerViewContext must be used within a page of the tracker')
  return view
}

export const turnTitle = (sides: BySide<SideLook>, activeTurn: Side): string =>
  activeTurn === 'me' ? tr('Your Turn') : tr('{oppTeam}’s Turn', { oppTeam: sides.opponent.name })

export type SectionProps = PropsOfSection<TrackerView>

/** Props of a part that shows what one side scores in the viewed round. */
export interface SideScoringProps {
  side: Side
  view: TrackerView
  /** Whether the side's points are entered on this phone. */
  editable: boolean
}

type Actions = Pick<TrackerView, 'showRound' | 'askEnd' | 'onDragging'>

export function useTrackerView(viewed: number, { showRound, askEnd, onDragging }: Actions): TrackerView {
  const { faction } = useFactionTheme()
  const { accent, accentBright } = faction
  const fallback = Palette.textSecondary
  const round = useBattleSession((session) => session.round)
  const battle = useBattleSessionFields(...PLAYER_NAME_FIELDS, 'opponentArmy')
  // biome-ignore lint/correctness/useExhaustiveDependencies: `fallback` differs between light and dark mode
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
