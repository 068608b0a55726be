import { groupBy } from '@/basics/grouping'
import { tg, tgRule } from '@/i18n/content'
import { titleCaseWeapon } from '@/i18n/naming'
import { currentLanguage, joinWithColon, ordinalLabel, tr, trk, trn } from '@/i18n/tr'
import { profileLabel, weaponLabel } from '@/i18n/weaponStrip'
import { PRESENT_EDITION } from '@/w40k/data/editionIds'
import {
  type CopiesRange,
  type PriceChanges,
  type PriceRow,
  priceChangesOf,
  type UnitPriceChange,
} from '@/w40k/data/latestPrices'
import {
  type ChangeLine,
  type NamesChange,
  type RuleChange,
  type RuleChangeKind,
  type RuleValueChange,
  ruleChangesOf,
} from '@/w40k/data/latestRules'
import { LATEST_UPDATE, type LatestUpdate, UPDATE_DOCS, type UpdateSection } from '@/w40k/data/latestUpdate'
import { canonDisposition } from '@/w40k/data/missions'
import { getFactionData, getUnit } from '@/w40k/data/registry'

// Texts about the latest update of the game's rules and points.

export interface UpdateRow {
  /** Unique in its group. */
  key: string
  name: string
  sub?: string
  /** In English, since the component for rules texts translates it. */
  text?: string
  lines?: string[]
  unitId?: string
}

export interface UpdateGroup {
  key: 'rules' | 'faqs' | 'points' | 'units' | 'detachments' | 'enhancements'
  title: string
  rows: UpdateRow[]
}

export interface UpdateSectionView {
  factionId: string
  name: string
  /** The documents and their versions. */
  docs: string
  summary: string
  lead?: string
  alsoFor?: string
  groups: UpdateGroup[]
}

const RULE_KINDS: Readonly<Record<RuleChangeKind, string>> = {
  'army-rule': trk('Army Rule'),
  detachment: trk('Detachment'),
  'detachment-rule': trk('Detachment Rule'),
  enhancement: trk('Enhancement'),
  stratagem: trk('Stratagem'),
  datasheet: trk('Datasheet'),
  faq: trk('FAQ'),
  base: trk('Base'),
}

const factionName = (id: string) => tg(getFactionData(PRESENT_EDITION, id)?.name ?? id)

// ---- Prices ----

/** The copies that a price is for; undefined if it is for every copy. */
const copiesSpan = ([first, last]: CopiesRange) =>
  first === 1 && last === null ? undefined : { first, last }

function copiesLabel(copies: CopiesRange): string | undefined {
  const span = copiesSpan(copies)
  if (!span) return undefined
  const first = ordinalLabel(span.first).toLowerCase()
  if (span.last === null) return tr('{first} on', { first })
  if (span.last === span.first) return first
  return tr('{first} to {last}', { first, last: ordinalLabel(span.last).toLowerCase() })
}

function sizeLabel({ models, copies }: PriceRow): string {
  const size = trn(models, '{n} model', '{n} models')
  const label = copiesLabel(copies)
  return label ? tr('{size} ({copies})', { size, copies: label }) : size
}

const priceList = (rows: readonly PriceRow[]) =>
  rows.map((row) => tr('{what}: {points} pts', { what: sizeLabel(row), points: row.points })).join(' · ')

const rowKey = ({ models, copies }: PriceRow) => [models, ...copies].join()

/**
 * Describes a unit's changed prices: "5 models: 80 → 85 pts". If the old and new rows can't be matched, lists them all.
 */
export function priceLines(was: readonly PriceRow[], now: readonly PriceRow[]): string[] {
  // A unit can have two prices for the same size, if it can consist of different models. Match the old and new prices
  // of a size in their order.
  const left = groupBy(was, rowKey)
  const before = now.map((row) => left.get(rowKey(row))?.shift())
  if (was.length === now.length && before.every(Boolean)) {
    return now.flatMap((row, at) => {
      const from = before[at]!.points
      return from === row.points
        ? []
        : [tr('{what}: {from} → {to} pts', { what: sizeLabel(row), from, to: row.points })]
    })
  }
  const list = tr('Now {list}', { list: priceList(now) })
  return was.length ? [tr('Was {list}', { list: priceList(was) }), list] : [list]
}

// ---- Rules ----

const NAMES_CHANGES: Readonly<Record<NamesChange, (names: string) => string>> = {
  newAbilities: (names) => tr('New abilities: {names}', { names }),
  changedAbilities: (names) => tr('Changed abilities: {names}', { names }),
  goneAbilities: (names) => tr('Abilities gone: {names}', { names }),
  newWeapons: (names) => tr('New weapons: {names}', { names }),
  changedWeapons: (names) => tr('Other weapon changes: {names}', { names }),
  goneWeapons: (names) => tr('Weapons gone: {names}', { names }),
  newRules: (names) => tr('New rules: {names}', { names }),
  changedRules: (names) => tr('Changed rules: {names}', { names }),
  goneRules: (names) => tr('Rules gone: {names}', { names }),
  newStratagems: (names) => tr('New Stratagems: {names}', { names }),
  changedStratagems: (names) => tr('Changed Stratagems: {names}', { names }),
  goneStratagems: (names) => tr('Stratagems gone: {names}', { names }),
  newEnhancements: (names) => tr('New Enhancements: {names}', { names }),
  changedEnhancements: (names) => tr('Changed Enhancements: {names}', { names }),
  goneEnhancements: (names) => tr('Enhancements gone: {names}', { names }),
}

const weaponShown = (name: string) => tg(titleCaseWeapon(name))

const isWeapon = (figures: readonly RuleValueChange[]) => figures.some(([figure]) => weaponLabel(figure))

function changeLine(line: ChangeLine): string {
  if ('names' in line) {
    const shown = line.change.endsWith('Weapons') ? weaponShown : tgRule
    return NAMES_CHANGES[line.change](line.names.map(shown).join(', '))
  }
  const figures = line.figures
    .map(([figure, from, to]) => {
      const label = profileLabel(figure) ?? weaponLabel(figure) ?? tr('CP')
      return `${label} ${tg(from)} → ${tg(to)}`
    })
    .join(' · ')
  if (!line.of) return figures
  return joinWithColon(isWeapon(line.figures) ? weaponShown(line.of) : tg(line.of), figures)
}

// ---- One unit ----

/** The unit's rule changes from its faction's own section, or else from sections that also apply to the faction. */
function unitChanges(
  factionId: string,
  unitId: string,
  sections: readonly UpdateSection[],
  rulesOf: typeof ruleChangesOf,
): RuleChange[] {
  const changesIn = (section: UpdateSection) =>
    rulesOf(section.factionId).filter((change) => change.unitId === unitId)
  const own = sections.filter((section) => section.factionId === factionId).flatMap(changesIn)
  return own.length
    ? own
    : sections.filter(({ alsoFor = [] }) => alsoFor.includes(factionId)).flatMap(changesIn)
}

const unitPriceChange = (factionId: string, unitId: string): UnitPriceChange | undefined =>
  priceChangesOf(factionId)?.units?.find((change) => change.unitId === unitId)

/** Names the changed weapons without their figures, since a datasheet shows those anyway. */
function linesForDatasheet(lines: readonly ChangeLine[]): string[] {
  const changed = lines.flatMap((line) => {
    if ('names' in line) return line.change === 'changedWeapons' ? line.names : []
    return line.of && isWeapon(line.figures) ? [line.of] : []
  })
  const names = [...new Set(changed)]
  const others = lines.filter((line) =>
    'names' in line ? !line.change.endsWith('Weapons') : !line.of || !names.includes(line.of),
  )
  return [
    ...others.map(changeLine),
    ...(names.length ? [tr('Changed weapons: {names}', { names: names.map(weaponShown).join(', ') })] : []),
  ]
}

/** The lines about the update on a unit's datasheet; none if the unit hasn't changed. */
export function unitUpdateLines(
  factionId: string,
  unitId: string,
  sections: readonly UpdateSection[] = LATEST_UPDATE.factions,
  rulesOf = ruleChangesOf,
): string[] {
  const price = unitPriceChange(factionId, unitId)
  return [
    ...unitChanges(factionId, unitId, sections, rulesOf).flatMap(({ kind, name, text, lines = [] }) => {
      const values = { name: tgRule(name), text: text && tg(text) }
      const told =
        text &&
        (kind === 'faq' ? tr('{name} (FAQ): {text}', values) : joinWithColon(values.name, values.text))
      return [...(told ? [told] : []), ...linesForDatasheet(lines)]
    }),
    ...(price ? priceLines(price.was, price.now) : []),
  ]
}

// ---- The page ----

function ruleRows(changes: readonly RuleChange[], factionId: string): UpdateRow[] {
  return changes.map(({ kind, name, detachment, unitId, text, lines }, at) => {
    const unit = unitId && getUnit(PRESENT_EDITION, factionId, unitId)?.name
    const owner = detachment ?? (unit === name ? undefined : unit)
    return {
      key: [kind, at, name].join('-'),
      name: name === unit ? tg(name) : tgRule(name),
      sub: tr(RULE_KINDS[kind]) + (owner ? ` · ${tg(owner)}` : ''),
      text,
      lines: lines?.map(changeLine),
      unitId,
    }
  })
}

const retired = (name: string) => ({ name: tg(name), sub: tr('No longer in the field manual') })

const priceRows = ({ units = [] }: PriceChanges): UpdateRow[] =>
  units.map(({ name, unitId, formerly, was, now }) => ({
    key: `pts-${unitId ?? name}`,
    name: tg(name),
    sub: formerly && tr('Formerly {name}', { name: tg(formerly) }),
    lines: priceLines(was, now),
    unitId,
  }))

const unitRows = ({ newUnits = [], goneUnits = [] }: PriceChanges): UpdateRow[] => [
  ...newUnits.map(({ name, unitId, now }) => ({
    key: `new-${unitId ?? name}`,
    name: tg(name),
    sub: tr('New'),
    lines: priceLines([], now),
    unitId,
  })),
  ...goneUnits.map(({ name }) => ({ key: `gone-${name}`, ...retired(name) })),
]

const dispositionNames = (names: readonly string[]) =>
  names.map((name) => tg(canonDisposition(name) ?? name)).join(tr(' or '))

function detachmentLines({ dp, dispositions }: NonNullable<PriceChanges['detachments']>[number]): string[] {
  const lines: string[] = []
  if (dp) lines.push(tr('Detachment Points: {from} → {to}', { from: dp[0], to: dp[1] }))
  if (dispositions) {
    const [from, to] = dispositions.map(dispositionNames)
    lines.push(tr('Force Disposition: {from} → {to}', { from, to }))
  }
  return lines
}

function detachmentRows(prices: PriceChanges): UpdateRow[] {
  const { newDetachments = [], detachments = [], goneDetachments = [] } = prices
  return [
    ...newDetachments.map(({ name }) => ({ key: `newd-${name}`, name: tg(name), sub: tr('New') })),
    ...detachments.map((change) => ({
      key: `chd-${change.name}`,
      name: tg(change.name),
      lines: detachmentLines(change),
    })),
    ...goneDetachments.map(({ name }) => ({ key: `goned-${name}`, ...retired(name) })),
  ]
}

const enhancementRows = ({ enhancements = [] }: PriceChanges): UpdateRow[] =>
  enhancements.map(({ detachment, name, points: [from, to] }) => ({
    key: `enh-${detachment}-${name}`,
    name: tgRule(name),
    sub: tg(detachment),
    lines: [tr('{from} → {to} pts', { from, to })],
  }))

/** The groups that aren't empty. */
function groupsOf(factionId: string, rules: readonly RuleChange[], prices: PriceChanges): UpdateGroup[] {
  const changes = (faq: boolean) =>
    ruleRows(
      rules.filter(({ kind }) => (kind === 'faq') === faq),
      factionId,
    )
  const groups: UpdateGroup[] = [
    { key: 'rules', title: tr('Rules'), rows: changes(false) },
    { key: 'faqs', title: tr('FAQs'), rows: changes(true) },
    { key: 'points', title: tr('Points'), rows: priceRows(prices) },
    { key: 'units', title: tr('Units'), rows: unitRows(prices) },
    { key: 'detachments', title: tr('Detachments'), rows: detachmentRows(prices) },
    { key: 'enhancements', title: tr('Enhancements'), rows: enhancementRows(prices) },
  ]
  return groups.filter(({ rows }) => rows.length)
}

const COUNTS: Readonly<Record<UpdateGroup['key'], (n: number) => string>> = {
  rules: (n) => trn(n, '{n} rule', '{n} rules'),
  faqs: (n) => trn(n, '{n} FAQ', '{n} FAQs'),
  points: (n) => trn(n, '{n} unit repriced', '{n} units repriced'),
  units: (n) => trn(n, '{n} new unit', '{n} new units'),
  detachments: (n) => trn(n, '{n} Detachment', '{n} Detachments'),
  enhancements: (n) => trn(n, '{n} Enhancement', '{n} Enhancements'),
}

const codexLead = () =>
  tr(
    'This army’s new codex rewords every rule. A rule that kept its name is listed only if it clearly does something else.',
  )

export function sectionOf(
  section: UpdateSection,
  rules: readonly RuleChange[] = [],
  prices: PriceChanges = {},
): UpdateSectionView {
  const { factionId, docs, lead, alsoFor } = section
  const groups = groupsOf(factionId, rules, prices)
  // Don't count removed units as new.
  const counted = ({ key, rows }: UpdateGroup) =>
    key === 'units' ? (prices.newUnits?.length ?? 0) : rows.length
  return {
    factionId,
    name: factionName(factionId),
    docs: docs
      .map(({ doc, version }) => {
        const name = tg(UPDATE_DOCS[doc])
        return version ? tr('{doc} {version}', { doc: name, version }) : name
      })
      .join(' · '),
    summary: groups
      .filter((group) => counted(group) > 0)
      .map((group) => COUNTS[group.key](counted(group)))
      .join(' · '),
    lead: lead ? tg(lead) : docs.some(({ doc }) => doc === 'codex') ? codexLead() : undefined,
    alsoFor: alsoFor?.length
      ? tr('Also on the {factions} datasheets.', { factions: alsoFor.map(factionName).join(', ') })
      : undefined,
    groups,
  }
}

/** The latest update. Its factions are sorted by name in the player's language, with the given one first. */
export function latestUpdateView(
  factionId?: string,
): Omit<LatestUpdate, 'factions'> & { sections: UpdateSectionView[] } {
  const { factions, ...head } = LATEST_UPDATE
  const sections = factions
    .map((section) => sectionOf(section, ruleChangesOf(section.factionId), priceChangesOf(section.factionId)))
    .sort((a, b) => a.name.localeCompare(b.name, currentLanguage()))
  const isOwn = (section: UpdateSectionView) => section.factionId === factionId
  return {
    ...head,
    sections: [...sections.filter(isOwn), ...sections.filter((section) => !isOwn(section))],
  }
}
