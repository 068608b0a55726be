import { tg, tgModel, tgRule } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import type { Roster, ValidationIssue } from '../records'
import { joinNames, warning } from './findings'
import {
  type CannotSplitReason,
  type SplitHalves,
  type SplitSource,
  splitPlan,
  type UnitSplit,
} from './split'

const anyOf = (names: readonly string[]) => joinNames(names, tr(' or '))

export const halvesLabel = ({ a, b, aModel, bModel }: SplitHalves): string =>
  aModel && bModel
    ? tr('{a} {aModel} and {b} {bModel}', { a, aModel: tgModel(aModel), b, bModel: tgModel(bModel) })
    : trn(b, '{a} and {n} model', '{a} and {n} models', { a })

export const halvesShort = ({ a, b }: SplitHalves): string => tr('Split {a} + {b}', { a, b })

export const splitSourceLabel = (source: SplitSource): string =>
  source.kind === 'own'
    ? tr('By its {ability} ability.', { ability: tgRule(source.ability) })
    : tr('By the {transport} in this list: one half starts embarked in it.', { transport: tg(source.name) })

function markedInVain(blocked: CannotSplitReason, which: string): string {
  if (blocked === 'taken')
    return tr('Marked to split, but every {which} here already splits a unit. Tap to clear', { which })
  if (blocked === 'size') return tr("Marked to split, but it can't split at this size. Tap to clear")
  return tr('Marked to split, but nothing in this list allows it. Tap to clear')
}

/** The text of the toggle that splits the unit. */
export function splitToggleText(marked: boolean, split: UnitSplit): string {
  if (split.halves) {
    const halves = halvesLabel(split.halves)
    return marked
      ? tr('Splits into two units: {halves}', { halves })
      : tr('Split into two units: {halves}', { halves })
  }
  const { blocked, own } = split
  const which = anyOf(split.transports)
  if (marked) return markedInVain(blocked, which)
  if (blocked === 'taken') return tr('Every {which} in this list already splits a unit', { which })
  if (own?.by === 'each') {
    return trn(
      2 * (own.n ?? 0),
      '{ability}: only a unit of {n} model splits',
      '{ability}: only a unit of {n} models splits',
      { ability: tgRule(own.ability) },
    )
  }
  if (own) {
    return tr('{ability}: the unit needs both {a} and {b}', {
      ability: tgRule(own.ability),
      a: tg(own.a ?? ''),
      b: tg(own.b ?? ''),
    })
  }
  return tr("Can't split at this size")
}

export function splitIssues(roster: Roster): ValidationIssue[] {
  const marked = roster.units.filter((unit) => unit.split)
  if (!marked.length) return []
  const plan = splitPlan(roster)
  return marked.flatMap((unit) => {
    const split = plan.get(unit.uid)
    if (!split?.blocked) return []
    const name = tg(unit.name)
    const which = anyOf(split.transports)
    const messages: Record<CannotSplitReason, () => string> = {
      size: () => tr("{name} is marked to split, but its rule can't split it at this size", { name }),
      taken: () =>
        tr('{name} is marked to split, but every {which} in this list already splits a unit', {
          name,
          which,
        }),
      'no-transport': () => tr('{name} is marked to split, but nothing in this list lets it', { name }),
    }
    const detail =
      split.blocked === 'no-transport' && which
        ? tr(
            'A {which} splits one {name} unit at Declare Battle Formations. Add one, or turn the split off on the unit.',
            { which, name },
          )
        : tr('Turn the split off on the unit to clear this.')
    return [warning(['split', unit.uid], messages[split.blocked](), detail)]
  })
}
