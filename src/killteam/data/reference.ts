/*
 * Supplies the rules page with three fixed lists: the course of a turning point, the states of an
 * operative, and the ways to score. The lists are built once, on import, and don't depend on each
 * other. Order matters in the first one, because its entries read as successive steps.
 */
import { trk } from '@/i18n/tr'

// Texts of the rules page, one statement per line.

export const KT_SEQUENCE: readonly string[] = [
  trk('Initiative: settle who has it. From the second turning point on, both players roll for it.'),
  trk('The player without initiative gets a card that can change a later initiative roll.'),
  trk('Ready: gain command points and make every operative ready.'),
  trk('Gambits: in turn, initiative first, use strategy ploys and other strategic gambits, or pass.'),
  trk('Firefight: in turn, activate one ready operative. Choose its order, then spend its action points.'),
  trk('Once every operative is expended, score the turning point and begin the next one.'),
]

/**
 * The figures for an injury are also applied in `effectiveCard`, so text and code must change
 * together. With 15 wounds, 7 left means injured.
 */
export const KT_STATES: readonly string[] = [
  trk('Wounded: it has lost at least one wound.'),
  trk('Injured: fewer than half its wounds are left. It has 2" less Move and hits 1 worse.'),
  trk('Incapacitated: no wounds are left. It is removed.'),
  trk('Ready: it hasn’t activated yet this turning point. Once it has, it is expended.'),
  trk(
    'Counteract: if all your operatives are expended and some of the enemy’s aren’t, one of yours on an Engage order can take a free 1AP action instead of activating, moving 2" at most.',
  ),
  trk('Each operative counteracts once a turning point.'),
]

/**
 * Rounding up matters for odd scores: a primary op worth 3 points gives 2 more.
 */
export const KT_SCORING: readonly string[] = [
  trk('Crit Op: what the mission says, for markers and mission actions.'),
  trk('Kill Op: a point for each kill grade, and one more at the end for the higher grade.'),
  trk('Tac Op: whatever your secretly chosen one asks for.'),
  trk(
    'In the first turning point, each player picks a primary op. At the end it gives half its points again, rounded up.',
  ),
]
