/*
 * Turns a datasheet and its stat blocks into rows of characteristics, and those into plain text.
 * `unitStatRows` formats each block as a list of parts and merges blocks whose parts read the
 * same, adding up their models. `unitStatSummary` joins the result and heads the rows with counts
 * and names only if several remain. The input is either a datasheet derived for a list or the bare
 * one from `asPrinted`.
 */
import { tgModel } from '@/i18n/content'
import { profileLabel } from '@/i18n/weaponStrip'
import type { Datasheet } from '@/w40k/data/records'
import type { Boost } from '@/w40k/lists/stats/characteristics'
import { profileInvuln } from '@/w40k/lists/stats/modelSaves'
import { type AbilityText, fnpFromRows, invulnFromRows } from '@/w40k/lists/stats/saves'
import { type StatBlock, unitStatBlocks } from '@/w40k/lists/stats/statBlocks'

/**
 * Undefined gives ▲ as well, so test first whether there is a boost at all, as `unitStatRows`
 * does.
 */
export const buffGlyph = (boost: Boost | undefined): string => (boost === 'down' ? '▼' : '▲')

export interface StatRow {
  /** The model's name in the reader's language. */
  label?: string
  count: number
  parts: string[]
}

/** The parts of a derived datasheet that the rows show. */
interface ShownSheet {
  unit: Datasheet
  state: { statBlocks: readonly StatBlock[]; abilityRows: readonly AbilityText[] }
}

/** The datasheet alone, outside a list. */
export const asPrinted = (unit: Datasheet): ShownSheet => ({
  unit,
  state: {
    statBlocks: unitStatBlocks({ data: unit }).filter(({ stats }) => !stats.ref),
    abilityRows: unit.abilities.filter((ability) => !ability.wargearConditional),
  },
})

export function unitStatRows({ unit, state: { statBlocks, abilityRows } }: ShownSheet): StatRow[] {
  const invuln = invulnFromRows(abilityRows)
  const fnp = fnpFromRows(abilityRows)
  const rows = new Map<string, StatRow>()
  for (const block of statBlocks) {
    const { label: model, count, stats, boosts } = block
    const label = model && tgModel(model)
    // Look up the save for each profile: only some models carry a shield, and a hero's save isn't the squad's.
    const inv = profileInvuln(block, unit, invuln)
    // An absent characteristic gives an empty array, so spreading it adds nothing. A raised M of
    // 8" gives `M8"▲`.
    const part = (key: 'M' | 'T' | 'Sv' | 'W' | 'Ld' | 'OC', head: string) =>
      stats[key] ? [`${head}${stats[key]}${boosts[key] ? buffGlyph(boosts[key]) : ''}`] : []
    const parts = [
      ...part('M', profileLabel('M')),
      ...part('T', profileLabel('T')),
      ...part('Sv', `${profileLabel('SV')} `),
      ...part('W', profileLabel('W')),
      ...(inv ? [`${profileLabel('INV')} ${inv}`] : []),
      ...(fnp ? [`${profileLabel('FNP')} ${fnp}`] : []),
      ...part('Ld', `${profileLabel('LD')} `),
      ...part('OC', `${profileLabel('OC')} `),
    ]
    if (!parts.length) continue
    // The shown text is the key, so blocks that differ only in name merge, while a boost glyph
    // keeps a model in its own row.
    const key = parts.join(' · ')
    const first = rows.get(key)
    if (!first) {
      rows.set(key, { label, count, parts })
      continue
    }
    first.count += count
    // Once models with different names share a row, no single name fits it.
    if (first.label !== label) first.label = undefined
  }
  const result = [...rows.values()]
  return result.length === 1 ? result.map(({ count, parts }) => ({ count, parts })) : result
}

/** One line of text for each row of characteristics. */
export function unitStatSummary(sheet: ShownSheet): string {
  const rows = unitStatRows(sheet)
  if (rows.length <= 1) return rows.map(({ parts }) => parts.join(' · ')).join('')
  return rows
    .map(({ label, count, parts }) => {
      const head = [count > 0 ? `${count}×` : '', label ?? ''].filter(Boolean).join(' ')
      const text = parts.join(' · ')
      if (!head) return text
      // With a name the head reads `2× Guard · M6"`, without one `2× M6"`.
      return label ? `${head} · ${text}` : `${head} ${text}`
    })
    .join('\n')
}
