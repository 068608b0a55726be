import { norm } from '@/basics/names'
import { tg, tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { Datasheet, DetachmentRule, UnitScope } from '@/w40k/data/records'
import { getFactionData, rosterEdition } from '@/w40k/data/registry'
import { detachmentRuleApplies, detachmentRuleRows } from '@/w40k/datasheets/ruleScopes'
import { editionAndFactionOf, unitAsAdded } from '@/w40k/lists/loadout/initialLoadout'
import { memoByRecord } from '@/w40k/lists/memo'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { attachExtendsOf, canAttach } from '@/w40k/lists/rules/attachment/attachClauses'
import { canAttachUnit } from '@/w40k/lists/rules/attachment/attachment'
import { eligibleBodyguards, leadTargets } from '@/w40k/lists/rules/attachment/attachTargets'
import { unique } from '@/w40k/lists/rules/findings'
import { keywordCondHolds } from '@/w40k/lists/rules/keywordConditions'
import { chosenDetachments } from '@/w40k/lists/rules/roles'

/** What a datasheet would gain in a list: the names of rules, and of units that it could lead or be led by. */
export interface Synergy {
  /** Rules of the chosen detachments that apply to this datasheet, but not to all. */
  detachmentRules: string[]
  /** Units of the list that the datasheet could lead now. */
  leads: string[]
  /** Units of the list that could lead the datasheet now. */
  ledBy: string[]
}

export interface SynergyCard {
  title: string
  text: string
}

export type SynergyCards = Partial<Record<'detachment' | 'leads' | 'ledBy', SynergyCard>>

const NO_SYNERGY: Synergy = { detachmentRules: [], leads: [], ledBy: [] }

const hasSynergy = ({ detachmentRules, leads, ledBy }: Synergy): boolean =>
  detachmentRules.length + leads.length + ledBy.length > 0

/** Uid of the temporary unit with which a datasheet is tried out in the list. No real unit has it. */
const PROBE = '~synergy-probe'

const scopeNames = (scope: UnitScope | undefined): boolean =>
  Boolean(
    scope?.units?.length ||
      scope?.keywords?.length ||
      scope?.allKeywords?.length ||
      scope?.anyOf?.some(scopeNames),
  )

/** The rules of the chosen detachments that apply to some of the faction's datasheets, but not to all. */
export const detachmentRulesForSome = memoByRecord((roster: Roster): DetachmentRule[] => {
  const edition = rosterEdition(roster)
  const sheets = (getFactionData(edition, roster.factionId)?.units ?? []).filter((sheet) => !sheet.legends)
  return chosenDetachments(edition, roster.factionId, roster.detachmentNames)
    .flatMap((detachment) => detachment.rules ?? [])
    .filter((rule) => {
      if (!scopeNames(rule.appliesTo)) return false
      const reached = sheets.filter((sheet) => detachmentRuleApplies(rule, sheet)).length
      return reached > 0 && reached < sheets.length
    })
})

/** The unattached units of the list that could lead another one. */
const freeLeaders = memoByRecord((roster: Roster) =>
  roster.units.filter(
    (unit) => !unit.attachedToUid && (canAttachUnit(roster, unit) || attachExtendsOf(roster, unit)),
  ),
)

export function unitSynergy(
  roster: Roster,
  unit: Datasheet,
  rulesForSome: readonly DetachmentRule[],
  alliedFactionId?: string,
): Synergy {
  const probe: RosterUnit = {
    ...unitAsAdded(unit, alliedFactionId, editionAndFactionOf(roster, alliedFactionId)),
    uid: PROBE,
  }
  const withProbe: Roster = { ...roster, units: [...roster.units, probe] }
  // Whether a unit of the list could lead the new one. Check only these two: nothing is attached to the new unit yet.
  const mayLeadIt = (other: RosterUnit) =>
    eligibleBodyguards({ ...roster, units: [other, probe] }, other).length > 0
  const synergy: Synergy = {
    detachmentRules: alliedFactionId
      ? []
      : unique(rulesForSome.filter((rule) => detachmentRuleApplies(rule, unit)).map(({ name }) => name)),
    leads: unique(eligibleBodyguards(withProbe, probe).map(({ name }) => name)),
    ledBy: unique(
      freeLeaders(roster)
        .filter(mayLeadIt)
        .map(({ name }) => name),
    ),
  }
  return hasSynergy(synergy) ? synergy : NO_SYNERGY
}

const bullets = (names: readonly string[]) => names.map((name) => `• ${tg(name)}`)

/** The cards that explain a synergy, one for each part that isn't empty. */
export function synergyCards(
  roster: Roster,
  unit: Datasheet,
  { detachmentRules, leads, ledBy }: Synergy,
  alliedFactionId?: string,
): SynergyCards {
  const army = getFactionData(rosterEdition(roster), alliedFactionId ?? roster.factionId)?.units ?? []
  return {
    ...(detachmentRules.length && {
      detachment: { title: tr('Detachment Bonus'), text: rulesText(roster, detachmentRules) },
    }),
    ...(leads.length && {
      leads: { title: tr('Units It Can Lead'), text: leadsText(army, unit, leads) },
    }),
    ...(ledBy.length && {
      ledBy: { title: tr('Characters That Can Lead It'), text: ledByText(army, unit, ledBy) },
    }),
  }
}

function rulesText(roster: Roster, names: readonly string[]): string {
  return detachmentRulesForSome(roster)
    .filter((rule) => names.includes(rule.name))
    .flatMap((rule) => detachmentRuleRows(rule))
    .map(({ name, description }) => tgRule(name) + (description ? `: ${tg(description)}` : ''))
    .join('\n\n')
}

function leadsText(army: readonly Datasheet[], unit: Datasheet, inList: readonly string[]): string {
  const { names, phrases } = leadTargets(army, unit)
  return [
    tr('In your list now:'),
    ...bullets(inList),
    '',
    tr('On its card:'),
    ...bullets(names),
    ...phrases.map((phrase) => `• ${phrase}`),
  ].join('\n')
}

function ledByText(army: readonly Datasheet[], unit: Datasheet, inList: readonly string[]): string {
  const keywords = unit.keywords.map(norm)
  const leaders = army.filter(
    (leader) =>
      leader.id !== unit.id &&
      canAttach(leader) &&
      (leadTargets([unit], leader).names.length > 0 ||
        leader.attachToKeywords?.some((cond) => keywordCondHolds(cond.map(norm), keywords))),
  )
  const names = unique(leaders.map(({ name }) => name)).sort((a, b) => a.localeCompare(b))
  return [tr('In your list now:'), ...bullets(inList), '', tr('In this army:'), ...bullets(names)].join('\n')
}
