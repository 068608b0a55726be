import { memoize } from '@/basics/memoize'
import { tr } from '@/i18n/tr'
import type { HH3Window } from '../data/records'
import { ruleStem } from '../lists/names'
import { type HH3Side, type HH3UnitCondition, otherSide } from './records'
import { HH3_TRIGGERS, type HH3Trigger } from './triggers'
import { isInSubPhase } from './turns'

// Special rules and oaths of the units on the table that matter at this point of the turn.

export interface RuleBearer {
  key: string
  side: HH3Side
  label: string
  rules: readonly string[]
  oaths?: readonly string[]
  vehicle?: boolean
}

export interface HH3Reminder {
  trigger: HH3Trigger
  side: HH3Side
  /** The names of the units; empty if there are too many to read. */
  units: string[]
  count: number
}

/** Rules and oaths that a whole army has, but that don't affect its vehicles. */
const ON_FOOT = new Set([
  'A Talent for Murder',
  'Aberrant',
  'An Eternity of War',
  'Bastard Sons of Fate',
  'Blood Angels',
  'Blood of Fire',
  'Dark Angels',
  "Emperor's Children",
  'Encarmine Fury',
  'Flawless Execution',
  'Iron Hands',
  'Iron Warriors',
  'Lords of Profligacy',
  'Only in Death',
  'Only in Death does Duty End',
  'Promethean Endurance',
  'Salamanders',
  'Sons of Horus',
  'Space Wolves',
  'The Angel of Death',
  'The Bitter End',
  'The Eternal Vendetta',
  "The Gorgon's Scales",
  "The Hunter's Strike",
  "The Nails' Bite",
  'Thousand Sons',
  'Violence Incarnate',
  'White Scars',
  'Word Bearers',
  'World Eaters',
])

/** Rules that a whole army has, but that only its Psykers use. */
const FOR_PSYKERS = new Set(['Convocators'])

const MOST_NAMED = 6
const PROMPTS = ['mandatory', 'choice', 'constraint', 'applies'] as const

/** All triggers, in the order in which their reminders are shown. */
const ROWS = HH3_TRIGGERS.map((trigger) => ({ trigger, stem: ruleStem(trigger.rule) })).sort(
  ({ trigger: a }, { trigger: b }) =>
    PROMPTS.indexOf(a.prompt) - PROMPTS.indexOf(b.prompt) || a.rule.localeCompare(b.rule),
)

/** The units that have each rule or oath, by its name in lower case and without its value: "fear" for "Fear (1)". */
const bearersByStem = memoize((units: readonly RuleBearer[]) => {
  const found = new Map<string, RuleBearer[]>()
  for (const unit of units) {
    for (const stem of new Set([...unit.rules, ...(unit.oaths ?? [])].map(ruleStem))) {
      const bearers = found.get(stem)
      if (bearers) bearers.push(unit)
      else found.set(stem, [unit])
    }
  }
  return found
})

function sidesOf({ turn }: HH3Trigger, active: HH3Side | null): HH3Side[] {
  if (active === null || turn === 'any') return [0, 1]
  return [turn === 'active' ? active : otherSide(active)]
}

export function dueHH3Reminders(
  units: readonly RuleBearer[],
  place: HH3Window,
  active: HH3Side | null,
  conditions: Readonly<Record<string, HH3UnitCondition>> = {},
  battleTurn = 1,
): HH3Reminder[] {
  const due = ROWS.filter(
    ({ trigger }) =>
      isInSubPhase(trigger.window, place.phase, place.subPhase) && !(trigger.firstTurn && battleTurn > 1),
  )
  return due.flatMap(({ trigger, stem }) =>
    sidesOf(trigger, active).flatMap((side): HH3Reminder[] => {
      const bearers = (bearersByStem(units).get(stem) ?? []).filter(
        (unit) =>
          unit.side === side &&
          !conditions[unit.key]?.destroyed &&
          !(unit.vehicle && ON_FOOT.has(trigger.rule)) &&
          (unit.rules.includes('Psyker') || !FOR_PSYKERS.has(trigger.rule)),
      )
      const names = bearers.length > MOST_NAMED ? [] : bearers.map(({ label }) => label)
      return bearers.length ? [{ trigger, side, units: names, count: bearers.length }] : []
    }),
  )
}

export function remindersSummary(reminders: readonly HH3Reminder[]): string | undefined {
  const count = (prompt: HH3Trigger['prompt']) =>
    reminders.filter(({ trigger }) => trigger.prompt === prompt).length
  const must = count('mandatory')
  const may = count('choice')
  const rest = reminders.length - must - may
  const parts = [
    must && tr('{must} to resolve', { must }),
    may && tr('{may} to choose', { may }),
    rest && tr('{rest} in effect', { rest }),
  ]
  return parts.filter(Boolean).join(' · ') || undefined
}
