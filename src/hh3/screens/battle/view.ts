import { createContext, type RefObject, use, useMemo, useRef, useState } from 'react'
import type { ScrollView } from 'react-native'
import type { SectionProps as PropsOf } from '@/battle/TrackerSections'
import { hexToRgba } from '@/theme/colour'
import { HH3_FACTION_THEMES, hh3Theme, themeForMode } from '@/theme/factionThemes'
import { separatedOpponent } from '@/theme/opponentAccent'
import { useAppearance } from '@/theme/ThemeProvider'
import { accentPairOf, type FactionTheme } from '@/theme/themeRecord'
import { accentOnPage, paletteMode } from '@/theme/tokens'
import { type SheetController, useSheetController } from '@/ui/sheetController'
import type { HH3ReactionCard } from '../../battle/reactions'
import { type BothSides, type HH3BattleSession, type HH3Side, otherSide } from '../../battle/records'
import { type HH3SequenceStep, position } from '../../battle/turns'
import { type HH3BattleUnitRow, unitsOfBothSides } from '../../battle/units'
import { useHH3Battle } from '../../battle/useHH3Battle'
import { useHH3Data } from '../../data/pack'
import type { HH3Data, HH3Reaction } from '../../data/records'
import { withCurrentNames } from '../../lists/nameChanges'
import type { HH3Roster } from '../../lists/records'
import { useHH3Rosters } from '../../lists/useHH3Rosters'

/** The sheets that can open over the page, one at a time. */
export interface RoundSheets {
  declare: SheetController<HH3ReactionCard>
  check: SheetController<{ reaction: HH3Reaction; row: HH3BattleUnitRow }>
  unit: SheetController<HH3BattleUnitRow>
  challenge: SheetController<'challenge'>
}

/** The page's sheets. The same object for as long as the page is mounted. */
export function useRoundSheets(): RoundSheets {
  const declare: RoundSheets['declare'] = useSheetController()
  const check: RoundSheets['check'] = useSheetController()
  const unit: RoundSheets['unit'] = useSheetController()
  const challenge: RoundSheets['challenge'] = useSheetController()
  return useState({ declare, check, unit, challenge })[0]
}

/** Everything that the sections of the tracker need. */
export interface RoundView {
  data: HH3Data
  session: HH3BattleSession
  forces: BothSides<HH3Roster>
  themes: BothSides<FactionTheme>
  units: BothSides<readonly HH3BattleUnitRow[]>
  place: HH3SequenceStep
  acting: HH3Side
  reactive: HH3Side
  ownSide: HH3Side
  sheets: RoundSheets
  /** Reminders that the player has expanded. Kept here, since their section comes and goes. */
  unfolded: RefObject<ReadonlySet<string>>
  page: RefObject<ScrollView | null>
}

export type SectionProps = PropsOf<RoundView>

/** Passes the battle to the components that show it, without re-rendering the page between them. */
export const RoundViewContext = createContext<RoundView | null>(null)

export function useRoundViewContext(): RoundView {
  const view = use(RoundViewContext)
  if (!view) throw new Error('useRoundViewContext must be used within a page of the tracker')
  return view
}

/** The sides as they were when a sheet opened, since another phone may begin the next player turn while it is open. */
export const useSidesAtSheetOpening = ({
  acting,
  reactive,
}: RoundView): Pick<RoundView, 'acting' | 'reactive'> => useState({ acting, reactive })[0]

const PALETTE = Object.values(HH3_FACTION_THEMES).map(accentPairOf)

/** The player's own side keeps its legion's colours. If both look alike, the other side gets different ones. */
function sideThemes(legions: BothSides<string | undefined>, ownSide: HH3Side): BothSides<FactionTheme> {
  const own = hh3Theme(legions[ownSide])
  const foe = hh3Theme(legions[otherSide(ownSide)])
  const { separated, accent, bright } = separatedOpponent({
    mine: accentOnPage(own.accent),
    theirs: accentPairOf(foe),
    palette: PALETTE,
    onPage: accentOnPage,
  })
  const told: FactionTheme = separated
    ? {
        ...foe,
        accent,
        accentBright: bright,
        accentSoft: hexToRgba(accent, 0.13),
        glow: hexToRgba(accent, 0.3),
        accentOnArt: bright,
      }
    : foe
  const [one, two] = ownSide === 0 ? [own, told] : [told, own]
  return [themeForMode(one, paletteMode()), themeForMode(two, paletteMode())]
}

/** The parts of the view that don't change during a battle. */
type Armies = Pick<RoundView, 'data' | 'forces' | 'units'>

/** Undefined while the battle, its forces or the game data are missing. */
export function useRoundView(sheets: RoundSheets): RoundView | undefined {
  const { data } = useHH3Data()
  const { mode } = useAppearance()
  const { session, ownSide } = useHH3Battle(({ session, ownSide }) => ({ session, ownSide }))
  // Both saved forces, if the battle has no copies of its own.
  const saved = useHH3Rosters(({ rosters }) =>
    session?.linkedRosters
      ? undefined
      : session?.rosterIds.map((id) => rosters.find((force) => force.id === id)),
  )
  const one = session?.linkedRosters?.[0] ?? saved?.[0]
  const two = session?.linkedRosters?.[1] ?? saved?.[1]
  // biome-ignore lint/correctness/useExhaustiveDependencies: the colours follow the mode
  const themes = useMemo(
    () => sideThemes([one?.legion, two?.legion], ownSide),
    [one?.legion, two?.legion, ownSide, mode],
  )
  const unfolded = useRef<ReadonlySet<string>>(new Set())
  const page = useRef<ScrollView>(null)
  const armies = useMemo<Armies | undefined>(
    () =>
      data &&
      one &&
      two && {
        data,
        forces: [withCurrentNames(data, one), withCurrentNames(data, two)],
        units: unitsOfBothSides(data, [one, two]),
      },
    [data, one, two],
  )
  return useMemo(() => {
    if (!armies || !session) return
    const acting = session.turn.activeSide
    return {
      ...armies,
      session,
      themes,
      place: position(session.turn),
      acting,
      reactive: otherSide(acting),
      ownSide,
      sheets,
      unfolded,
      page,
    }
  }, [armies, session, themes, ownSide, sheets])
}
