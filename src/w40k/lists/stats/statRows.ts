/*
 * Turns a unit's characteristics into short rows of text. Each block of models becomes a list of
 * parts, with marks for changed values and the best saves filled in, and blocks that read the same
 * are merged into one row. The summary then joins the rows into lines.
 */
import { tgModel } from '@/i18n/content'
import { profileLabel } from '@/i18n/weaponStrip'
import type { Boost, Boosts } from './characteristics'
import { crusadeSave } from './crusadeEffects'
import { profileInvuln, rollOf } from './modelSaves'
import { defensiveSave, FNP_NAME, INVULN_NAME, saveText } from './saves'
import { unitStatBlocks } from './statBlocks'
import type { SheetUnit } from './unitMods'

/**
 * Everything except 'down' gets the upward mark, even undefined, so callers check first that there
 * is a boost.
 */
export const buffGlyph = (boost: Boost | undefined): string => (boost === 'down' ? '▼' : '▲')

export interface StatRow {
  /** The model's name, as its reader calls it. */
  label?: string
  /**
   * How many models share the row, or 0 if the unit comes straight from a datasheet and not from a
   * list.
   */
  count: number
  parts: string[]
}

/** The save that the datasheet prints, or a better one that the unit has earned in its Crusade. */
function bestSave({ data, rosterUnit }: SheetUnit, save: 'invuln' | 'fnp'): string | undefined {
  const printed = defensiveSave(data, save === 'invuln' ? INVULN_NAME : FNP_NAME)
  const earned = crusadeSave(rosterUnit?.crusade, save)
  // A lower roll is better, and on a tie the earned save is shown: an earned 5 replaces a printed
  // 5+.
  return earned && earned <= rollOf(printed) ? saveText(earned, false) : printed
}

export function unitStatRows(args: SheetUnit): StatRow[] {
  const { data } = args
  const invuln = bestSave(args, 'invuln')
  const fnp = bestSave(args, 'fnp')
  const blocks = args.rosterUnit
    ? unitStatBlocks(args)
    : data.statlines
        .filter((line) => !line.ref)
        .map((stats) => ({ label: stats.label, count: 0, stats, boosts: {} as Boosts }))
  // Keyed by the finished text, so models whose rows look identical share one, in order of first
  // appearance.
  const rows = new Map<string, StatRow>()
  for (const block of blocks) {
    const { label: model, count, stats, boosts } = block
    const label = model && tgModel(model)
    // A shield is carried by some, and a hero's save is not that of the squad.
    const inv = profileInvuln(block, data, invuln)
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
    const key = parts.join(' · ')
    const first = rows.get(key)
    if (!first) {
      rows.set(key, { label, count, parts })
      continue
    }
    first.count += count
    // Once two names meet in a row it has no label, and later blocks can't restore it.
    if (first.label !== label) first.label = undefined
  }
  const result = [...rows.values()]
  // A single row covers the whole unit, so it needs no name.
  return result.length === 1 ? result.map(({ count, parts }) => ({ count, parts })) : result
}

/** One line of text for each row of characteristics. */
export function unitStatSummary(args: SheetUnit): string {
  const rows = unitStatRows(args)
  if (rows.length <= 1) return rows.map(({ parts }) => parts.join(' · ')).join('')
  return rows
    .map(({ label, count, parts }) => {
      // Gives "3× Name · …" with a label and "3× …" without one; a count of 0 is left out.
      const head = [count > 0 ? `${count}×` : '', label ?? ''].filter(Boolean).join(' ')
      const text = parts.join(' · ')
      if (!head) return text
      return label ? `${head} · ${text}` : `${head} ${text}`
    })
    .join('\n')
}
