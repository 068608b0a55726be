/*
 * Supplies the names of phases and the texts that place an event in a battle. The tables hold
 * translation keys, which most functions translate when called; `positionPhrase` instead puts the
 * key into a `Phrase`. A phase id that the tables don't know serves as its own name.
 */
import { type Phrase, phrase } from '@/i18n/phrase'
import { tr, trc, trk } from '@/i18n/tr'
import { isPhaseId, type PhaseId } from '@/w40k/data/phases'
import type { BattlePosition, CpLogEntry } from '../../records'

interface PhaseTexts {
  id: PhaseId
  label: string
  short: string
  title: string
}

export const PHASES: readonly PhaseTexts[] = [
  { id: 'command', label: trk('Command'), short: trk('CMD'), title: trk('Command Phase') },
  { id: 'movement', label: trk('Movement'), short: trk('MOV'), title: trk('Movement Phase') },
  { id: 'shooting', label: trk('Shooting'), short: trk('SHO'), title: trk('Shooting Phase') },
  { id: 'charge', label: trk('Charge'), short: trk('CHG'), title: trk('Charge Phase') },
  { id: 'fight', label: trk('Fight'), short: trk('FGT'), title: trk('Fight Phase') },
  { id: 'end', label: trk('End of Turn'), short: 'END', title: trk('End of Turn') },
]

/** Names for use within a sentence. */
const IN_POSITION: Record<PhaseId, string> = {
  command: trk('Command phase'),
  movement: trk('Movement phase'),
  shooting: trk('Shooting phase'),
  charge: trk('Charge phase'),
  fight: trk('Fight phase'),
  end: trk('End of Turn'),
}

const ROUND_START = trk('Start of Battle Round')

/**
 * `round-start` has no entry in `PHASES`, so it is answered before the lookup, with the same text
 * for both kinds.
 */
function textOf(phase: string, kind: 'label' | 'title'): string {
  if (phase === 'round-start') return ROUND_START
  return PHASES.find(({ id }) => id === phase)?.[kind] ?? phase
}

/** The phase's untranslated name, for phrases that are stored. */
const phaseLabelKey = (phase: string): string => textOf(phase, 'label')
export const phaseLabel = (phase: string): string => tr(phaseLabelKey(phase))
export const phaseTitle = (phase: string): string => tr(textOf(phase, 'title'))
/**
 * The short form of `end` is translated with a context of its own, so it must not go through plain
 * `tr` like the others.
 */
export const phaseShort = ({ id, short }: PhaseTexts): string =>
  id === 'end' ? trc('phase strip', 'END') : tr(short)

/**
 * Round 2 with `activeTurn` 'me' and phase 'fight' gives "R2 · Your Fight phase" before
 * translation.
 */
export function positionLabel({ round, activeTurn, phase }: BattlePosition): string {
  const values = { round, phase: isPhaseId(phase) ? tr(IN_POSITION[phase]) : phase }
  return activeTurn === 'me'
    ? tr('R{round} · Your {phase}', values)
    : tr("R{round} · Opponent's {phase}", values)
}

/** "Round 2 · Ana’s turn · Fight", or with "your turn" if `own` is set. */
export function positionPhrase({ round, phase }: BattlePosition, own: boolean, name?: string): Phrase {
  // `||` makes an empty name fall back to "your opponent" too.
  const whose = phrase('{oppName}’s turn', { oppName: name || phrase('your opponent') })
  return phrase('Round {round} · {v} · {phase}', {
    round,
    v: own ? phrase('your turn') : whose,
    phase: { key: phaseLabelKey(phase) },
  })
}

/**
 * Gives "R2 Fight" for round 2 and 'fight'.
 */
const place = (round: number, phase: string | undefined) =>
  tr('R{round} {phase}', { round, phase: phase ? phaseLabel(phase) : tr('unknown phase') })

/** Note for the use of a rule that was recorded in a later phase; empty if it was recorded at once. */
export function outOfPhaseNote({ round, turn, phase, recordedIn }: CpLogEntry): string {
  if (!recordedIn) return ''
  const values = { used: place(round, phase), recorded: place(recordedIn.round, recordedIn.phase) }
  // Only the side whose turn it was is compared: a use in one round recorded in a later round of
  // the same player's turn still gets the shorter note.
  return turn === recordedIn.turn
    ? tr('Out of phase · used in {used}, recorded in {recorded}', values)
    : tr("Out of phase · used in {used} (the other player's turn), recorded in {recorded}", values)
}
