/*
 * Builds the translated hint shown for a unit that has nothing to attach to. `attachAdviceForUnit`
 * is the entry for a roster: it first looks for a matching squad in the other printing, then
 * searches the faction through `leadTargets`, and finally falls back to `attachAdviceFor`, which
 * needs only a datasheet and an extension. Undefined passes through all of them as the sign that
 * there is no advice.
 */
import { norm } from '@/basics/names'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { CODEX_SUFFIX, codexBaseName, codexGameOf, shareCodexGame } from '@/w40k/data/codex'
import type { AttachExtension, Datasheet } from '@/w40k/data/records'
import { getFactionData, rosterEdition, rosterFaction } from '@/w40k/data/registry'
import { isPatrol } from '../../formats/patrolLists'
import type { Roster, RosterUnit } from '../../records'
import { unitData } from '../../unitData'
import { keywordCondShown } from '../keywordConditions'
import { attachExtendsOf, joinClauseOf } from './attachClauses'
import { leadTargets } from './attachTargets'

/**
 * Chooses by the first letter alone: "an INFANTRY" but "a TECHMARINE". A leading u takes "a", as
 * in "a unit".
 */
const article = (text: string) => (/^[aeio]/i.test(text) ? 'an' : 'a')

const NAMES_SHOWN = 6

function addOneOf(names: readonly string[], phrases: readonly string[]): string {
  // Which six names survive depends on the caller's order: alphabetical when they come from
  // `leadTargets`, datasheet order when they come from `attachAdviceFor`.
  const shown = names.slice(0, NAMES_SHOWN).map(tg).join(', ') + (names.length > NAMES_SHOWN ? '…' : '')
  const options = [...(shown ? [shown] : []), ...phrases].join(tr(', or '))
  return tr('No eligible unit in this list yet. Add one of: {options}', { options })
}

export function attachAdviceFor(
  datasheet: Datasheet | undefined,
  extension: AttachExtension | undefined,
): string | undefined {
  // The set removes names that the datasheet and the extension share, so none is listed twice or
  // uses up two of the visible places.
  const names = [...new Set([...(datasheet?.attachTo ?? []), ...(extension?.units ?? [])])]
  const phrases = [
    ...(datasheet?.attachToKeywords ?? []).map((cond) => keywordCondShown(cond)),
    ...(extension?.keywords ?? []).map((keyword) =>
      tr('any {keywords} unit', { keywords: tg(keyword).toUpperCase() }),
    ),
  ]
  if (names.length || phrases.length) return addOneOf(names, phrases)
  const join = joinClauseOf(datasheet)
  if (!join) return undefined
  const { ledBy: leader } = join
  const target = join.targets.join(tr(' or '))
  // All four sentences draw on this one object. `leader` may be undefined here, but the sentences
  // that mention it are reached only when it is set.
  const words = { article: article(target), target, article2: article(leader ?? ''), leader }
  if (leader && target) {
    return tr(
      'No eligible unit in this list yet. Add {article} {target} unit led by {article2} {leader} model.',
      words,
    )
  }
  if (leader)
    return tr('No eligible unit in this list yet. Add a unit led by {article2} {leader} model.', words)
  if (target) return tr('No eligible unit in this list yet. Add {article} {target} unit.', words)
  return tr('No eligible unit in this list yet. Add a unit.')
}

const printingOf = (datasheet: Datasheet) =>
  codexGameOf(datasheet) === 'codex' ? tr('the codex printing') : tr('the current printing')

/**
 * Advice if a leader and its squad are in the list, but one is from the current codex and the other from the upcoming
 * one.
 */
function printingAdvice(roster: Roster, unit: RosterUnit, datasheet: Datasheet): string | undefined {
  const extension = attachExtendsOf(roster, unit)
  const baseName = (name: string) => norm(codexBaseName(name))
  // Both sides are reduced to their base names, so a squad matches whichever printing either name
  // belongs to.
  const wanted = new Set([...(datasheet.attachTo ?? []), ...(extension?.units ?? [])].map(baseName))
  for (const other of roster.units) {
    const squad = other.uid === unit.uid ? undefined : unitData(roster, other)
    if (!squad || shareCodexGame(squad, datasheet) || !wanted.has(baseName(squad.name))) continue
    // From the codex printing the counterpart has the plain base name; from the current one it has
    // the suffix appended.
    const otherName =
      codexGameOf(datasheet) === 'codex' ? codexBaseName(datasheet.name) : datasheet.name + CODEX_SUFFIX
    // An allied unit is looked up in its own faction, because its counterpart would not be found
    // among the units of the roster's main faction.
    const faction = getFactionData(rosterEdition(roster), unit.alliedFactionId ?? roster.factionId)
    const exists = faction?.units.some((datasheet) => datasheet.name === otherName)
    return tr(
      'This {leader} is {printing} and your {squad} {squadPrinting}. A list plays one game, so it cannot lead them: take {take} to lead them, or the other printing of the squad.',
      {
        leader: datasheet.name,
        printing: printingOf(datasheet),
        squad: other.name,
        squadPrinting: printingOf(squad),
        take: exists ? otherName : tr('the other printing of this leader'),
      },
    )
  }
  return undefined
}

/** Advice on what to add to the list so that this unit can be attached to something. */
export function attachAdviceForUnit(roster: Roster, unit: RosterUnit): string | undefined {
  const datasheet = unitData(roster, unit)
  const extension = attachExtendsOf(roster, unit)
  // Without a datasheet only the extension can supply names or keywords, and the printing
  // comparison is impossible.
  if (!datasheet) return attachAdviceFor(undefined, extension)
  const mismatch = printingAdvice(roster, unit, datasheet)
  if (mismatch || isPatrol(roster)) return mismatch
  if (!unit.alliedFactionId && !extension) {
    const faction = rosterFaction(roster)
    const { names } = leadTargets(faction?.units ?? [], datasheet)
    // The phrases are worded again here because those returned by `leadTargets` are made with
    // 'Any', which does not suit the "Add one of" sentence.
    const phrases = (datasheet.attachToKeywords ?? []).map((cond) => keywordCondShown(cond))
    if (names.length || phrases.length) return addOneOf(names, phrases)
  }
  return attachAdviceFor(datasheet, extension)
}
