/*
 * Pairs each tracker section with a title and the component that draws it, and works out which
 * sections a battle leaves empty. The bodies are wrapped once, at module load, by whether they
 * belong to the current round, ignore the round or render at once; `boards` goes in unwrapped.
 * `useAbsentSections` then reads the session, the engine, the board and the armies, and returns
 * the keys to leave out. The table and the hook are joined only by the section keys.
 */
import { useMemo } from 'react'
import { trk } from '@/i18n/tr'
import type { TRACKER_SECTIONS_11E } from '@/ui/arrange/trackerSections'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { isKotcGame, isPatrolGame, secondariesPlayed } from '@/w40k/battle/rules/formats/gameTypes'
import { rosterEdition } from '@/w40k/data/registry'
import { editionRules } from '@/w40k/lists/playRules'
import { useBattleBoard } from '../battlefield/useBattleBoard'
import { immediateSection } from '../deferredSections'
import { EventLog } from '../log/EventLog'
import { currentRoundSection, roundIndependentSection } from '../roundIndependentSection'
import { useBattleSession } from '../useSession'
import type { TrackerView } from '../view'
import { AdjustableScoreboards } from './AdjustableScoreboards'
import { PhasePanel } from './phase/PhasePanel'
import { ReactionsPanel } from './phase/ReactionsPanel'
import { hasReactions } from './phase/usePhaseRows'
import {
  ArmyRulesSection,
  armiesWithDetachments,
  armyRuleGroups,
  DetachmentsSection,
  useArmiesInBattle,
} from './references/ArmyRulesSection'
import { Battlefield } from './references/Battlefield'
import { CrusadeSection } from './references/CrusadeBattlePanel'
import { DestroyedUnits } from './references/DestroyedUnits'
import { StratagemSection } from './references/StratagemSection'
import { ThreatSection } from './references/ThreatSection'
import { PrimarySection } from './scores/PrimarySection'
import { SecondarySection } from './scores/SecondarySection'
import { TurnSection } from './turn/TurnSection'

type SectionKey = (typeof TRACKER_SECTIONS_11E)[number]

/**
 * The wrappers run here and not during rendering, so each `Body` stays the same component for the
 * life of the module. Wrapping inside a render would give React a new component type each time,
 * and the section would lose its state.
 */
export const TRACKER_SECTIONS = {
  turn: { title: trk('Turn'), Body: immediateSection(TurnSection) },
  boards: { title: trk('Scores'), Body: AdjustableScoreboards },
  phase: { title: trk('This Phase'), Body: currentRoundSection(PhasePanel) },
  reactive: { title: trk('Reactions'), Body: currentRoundSection(ReactionsPanel) },
  stratagems: { title: trk('Stratagems'), Body: roundIndependentSection(StratagemSection) },
  rules: { title: trk('Army Rules'), Body: roundIndependentSection(ArmyRulesSection) },
  detachments: { title: trk('Detachments'), Body: roundIndependentSection(DetachmentsSection) },
  battlefield: { title: trk('Battlefield'), Body: roundIndependentSection(Battlefield) },
  primary: { title: trk('Primary Mission'), Body: roundIndependentSection(PrimarySection) },
  crusade: { title: trk('Crusade'), Body: roundIndependentSection(CrusadeSection) },
  secondary: { title: trk('Secondary Missions'), Body: roundIndependentSection(SecondarySection) },
  destroyed: { title: trk('Destroyed Units'), Body: roundIndependentSection(DestroyedUnits) },
  log: { title: trk('Event Log'), Body: roundIndependentSection(EventLog) },
  threat: { title: trk('Threat Range'), Body: roundIndependentSection(ThreatSection) },
} as const

/** Sections that are hidden while an earlier round is on screen. */
export const CURRENT_ROUND_SECTIONS: readonly SectionKey[] = ['phase', 'reactive']

/** The sections that have nothing to show in this battle or round. */
export function useAbsentSections({ isPast, sides }: TrackerView): SectionKey[] {
  const armies = useArmiesInBattle()
  const hasRules = useMemo(() => armyRuleGroups(armies).length > 0, [armies])
  // These two game types keep the battlefield section even when the board is not a layout.
  const hasFormatTable = useBattleSession((session) => isKotcGame(session) || isPatrolGame(session))
  // No board at all and a board of another kind both count as no layout.
  const hasLayout = useBattleBoard(sides)?.kind === 'layout'
  const hasCards = useBattleSession(secondariesPlayed)
  const isCrusade = useBattleSession((session) => session.crusadeGame !== undefined)
  const hasUnits = useBattleEngine((engine) => engine.markableUnits.length > 0)
  const canReact = useBattleEngine(hasReactions)
  const { simulator } = useBattleSession((session) => editionRules(rosterEdition(session)))
  // A key left out of this record is never reported as absent, so `turn`, `boards`, `stratagems`,
  // `primary` and `log` stay whatever the battle holds. A section that can be empty needs an entry
  // here.
  const present: Partial<Record<SectionKey, boolean>> = {
    phase: !isPast,
    reactive: !isPast && canReact,
    rules: hasRules,
    detachments: armiesWithDetachments(armies).length > 0,
    battlefield: hasFormatTable || hasLayout,
    crusade: isCrusade,
    secondary: hasCards,
    destroyed: hasUnits,
    threat: simulator,
  }
  // Keys come out in the order written above. With an earlier round on screen and everything else
  // present, the result is `['phase', 'reactive']`. The array is new on each call, so compare its
  // contents, not its identity.
  return (Object.keys(present) as SectionKey[]).filter((key) => !present[key])
}
