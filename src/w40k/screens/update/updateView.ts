import { tg } from '@/i18n/content'
import { currentLanguage, ordinalLabel, paired, tr, trk, trn } from '@/i18n/tr'
import { PRESENT_EDITION } from '@/w40k/data/editionIds'
import {
  type CopiesRange,
  type PriceChanges,
  type PriceRow,
  priceChangesOf,
  type UnitPriceChange,
} from '@/w40k/data/latestPrices'
import {
  LATEST_UPDATE,
  type LatestUpdate,
  type RuleChange,
  type RuleChangeKind,
  UPDATE_DOCS,
  type UpdateSection,
} from '@/w40k/data/latestUpdate'
import { canonDisposition } from '@/w40k/data/missions'
import { getFactionData, getUnit } from '@/w40k/data/registry'

/** The latest update in words. */

export interface UpdateRow {
  /** Unique in its group. */
  key: string
  name: string
  sub?: string
  /** In English: a rules text translates itself. */
  text?: string
  lines?: string[]
  unitId?: string
}

export interface UpdateGroup {
  key: 'rules' | 'faqs' | 'points' | 'units' | 'detachments' | 'enhancements'
  title: string
  rows: UpdateRow[]
}

export interface SectionView {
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
  'detachment-rule': trk('Detachment Rule'),
  enhancement: trk('Enhancement'),
  stratagem: trk('Stratagem'),
  datasheet: trk('Datasheet'),
  faq: trk('FAQ'),
  base: trk('Base'),
}

const factionName = (id: string) => tg(getFactionData(PRESENT_EDITION, id)?.name ?? id)

// ---- Prices ----

/** Nothing where the price is that of every copy. */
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

/** What became of a unit's prices: one by one, or both lists where they are for other sizes or copies now. */
export function priceLines(was: readonly PriceRow[], now: readonly PriceRow[]): string[] {
  const before = new Map(was.map((row) => [rowKey(row), row.points]))
  if (was.length === now.length && now.every((row) => before.has(rowKey(row)))) {
    return now.flatMap((row) => {
      const from = before.get(rowKey(row))!
      return from === row.points
        ? []
        : [tr('{what}: {from} → {to} pts', { what: sizeLabel(row), from, to: row.points })]
    })
  }
  const list = tr('Now {list}', { list: priceList(now) })
  return was.length ? [tr('Was {list}', { list: priceList(was) }), list] : [list]
}

// ---- One unit ----

const unitChanges = (factionId: string, unitId: string, update = LATEST_UPDATE) =>
  update.factions
    .filter((section) => section.factionId === factionId || section.alsoFor?.includes(factionId))
    .flatMap((section) =>
      section.rules
        .filter((change) => change.unitId === unitId)
        .map((change): { section: UpdateSection; change: RuleChange } => ({ section, change })),
    )

const unitPriceChange = (factionId: string, unitId: string): UnitPriceChange | undefined =>
  priceChangesOf(factionId)?.units?.find((change) => change.unitId === unitId)

/** What a unit's datasheet tells of the update; nothing where it left the unit alone. */
export function unitUpdateLines(factionId: string, unitId: string, update = LATEST_UPDATE): string[] {
  const price = unitPriceChange(factionId, unitId)
  return [
    ...unitChanges(factionId, unitId, update).map(({ change }) => {
      const [name, text] = [tg(change.name), tg(change.text)]
      return change.kind === 'faq' ? tr('{name} (FAQ): {text}', { name, text }) : paired(name, text)
    }),
    ...(price ? priceLines(price.was, price.now) : []),
  ]
}

// ---- The page ----

function ruleRows(changes: readonly RuleChange[], factionId: string): UpdateRow[] {
  return changes.map(({ kind, name, detachment, unitId, text }, at) => {
    const owner = detachment ?? (unitId && getUnit(PRESENT_EDITION, factionId, unitId)?.name)
    return {
      key: [kind, at, name].join('-'),
      name: tg(name),
      sub: tr(RULE_KINDS[kind]) + (owner ? ` · ${tg(owner)}` : ''),
      text,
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
    name: tg(name),
    sub: tg(detachment),
    lines: [tr('{from} → {to} pts', { from, to })],
  }))

/** The groups with something in them. */
function groupsOf({ factionId, rules }: UpdateSection, prices: PriceChanges): UpdateGroup[] {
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

export function sectionOf(section: UpdateSection, prices: PriceChanges = {}): SectionView {
  const { factionId, docs, lead, alsoFor } = section
  const groups = groupsOf(section, prices)
  // Units that are gone are no new ones.
  const counted = ({ key, rows }: UpdateGroup) =>
    key === 'units' ? (prices.newUnits?.length ?? 0) : rows.length
  return {
    factionId,
    name: factionName(factionId),
    docs: docs
      .map(({ doc, version }) => tr('{doc} {version}', { doc: tg(UPDATE_DOCS[doc]), version }))
      .join(' · '),
    summary: groups
      .filter((group) => counted(group) > 0)
      .map((group) => COUNTS[group.key](counted(group)))
      .join(' · '),
    lead: lead && tg(lead),
    alsoFor: alsoFor?.length
      ? tr('Also on the {factions} datasheets.', { factions: alsoFor.map(factionName).join(', ') })
      : undefined,
    groups,
  }
}

/** By name in the reader's language; the given faction comes first. */
export function latestUpdateView(
  factionId?: string,
): Omit<LatestUpdate, 'factions'> & { sections: SectionView[] } {
  const { factions, ...head } = LATEST_UPDATE
  const sections = factions
    .map((section) => sectionOf(section, priceChangesOf(section.factionId)))
    .sort((a, b) => a.name.localeCompare(b.name, currentLanguage()))
  const isOwn = (section: SectionView) => section.factionId === factionId
  return {
    ...head,
    sections: [...sections.filter(isOwn), ...sections.filter((section) => !isOwn(section))],
  }
}
