/*
 * Turns a search hit into what its row displays, with one function for each kind of hit.
 * `searchRows` picks the function by kind and calls it only when a row is rendered, passing the
 * hit and the id of the player's own faction. Title, caption and chips are worked out at once,
 * while `body` stays a function, so the long rule texts are built only for rows that are unfolded.
 * Units have no `body`: they carry `opens` instead.
 */
import type { ReactNode } from 'react'
import { RulesText } from '@/datasheets/RulesText'
import { STRAT_TURN } from '@/datasheets/turns'
import { tg, tgRule } from '@/i18n/content'
import { placeholdersAsLetters } from '@/i18n/glossary'
import { tr, trn } from '@/i18n/tr'
import { accentOnPage } from '@/theme/tokens'
import { Tag } from '@/ui/Tag'
import type { Datasheet, Faction } from '@/w40k/data/records'
import { stratagemPhaseTag } from '@/w40k/data/stratagemList'
import { RuleLine, StratagemText } from '../shared/StratagemText'
import type { SearchableKinds, SearchHit } from './globalSearch'

/** What a row of the results shows. */
export interface SearchHitTexts {
  title: string
  caption?: string
  chips?: ReactNode
  /** The datasheet that a tap on a unit opens. A row without a datasheet unfolds instead. */
  opens?: { unit: Datasheet; army: Faction | undefined }
  /** Rendered once the row is unfolded. */
  body?: () => ReactNode
}

const ARMIES_SHOWN = 2

/** Names the armies, the player's own first. */
function armiesLine(armies: readonly Faction[], own: string | undefined): string {
  // Both filters keep the given order, so only the player's own army moves. With `own` undefined
  // the first filter finds nothing and the order stays as it was.
  const ordered = [...armies.filter(({ id }) => id === own), ...armies.filter(({ id }) => id !== own)]
  const names = ordered.slice(0, ARMIES_SHOWN).map(({ name }) => tg(name))
  // Five armies give two names and "+3 more". With one or two armies this is 0, and `joined` drops
  // the `false` that results.
  const more = armies.length - names.length
  return joined(...names, more > 0 && trn(more, '+{n} more', '+{n} more'))
}

/**
 * Leaves out empty strings as well as `false` and `undefined`, so callers can pass optional parts
 * without leaving a stray separator.
 */
const joined = (...parts: (string | false | undefined)[]): string => parts.filter(Boolean).join(' · ')

/** The texts for each kind of hit. `own` is the faction of the active list. */
export const HIT_TEXTS: {
  [Kind in keyof SearchableKinds]: (
    hit: SearchHit<SearchableKinds[Kind]>,
    own: string | undefined,
  ) => SearchHitTexts
} = {
  // A tap opens the unit in the player's own army if that is among the hit's armies, otherwise in
  // the first one listed.
  units: ({ item, armies, reasons }, own) => ({
    title: tg(item.name),
    caption: joined(armiesLine(armies, own), ...reasons, item.legends && tr('Legends')),
    opens: { unit: item, army: armies.find(({ id }) => id === own) ?? armies[0] },
  }),
  // Just the first reason is shown here, translated as a rule name, whereas a unit's caption lists
  // all its reasons as they are.
  detachments: ({ item, armies, reasons: [rule] }, own) => ({
    title: tg(item.name),
    caption: joined(armiesLine(armies, own), rule && tgRule(rule)),
    // Gives `undefined` for a detachment without `rules`, so whoever calls it must cope with an
    // empty body.
    body: () =>
      item.rules?.map(({ name, description }, at) => (
        <RuleLine key={at} label={tgRule(name)} text={description} />
      )),
  }),
  stratagems: ({ item, armies }, own) => {
    const turn = item.turn && STRAT_TURN[item.turn]
    const phase = stratagemPhaseTag(item)
    return {
      title: tgRule(item.name),
      caption: joined(armiesLine(armies, own), tg(item.detachment)),
      chips: (
        <>
          {turn && <Tag label={tr(turn.label)} color={accentOnPage(turn.tag)} />}
          {phase && <Tag label={phase} lines={2} />}
          <Tag accent label={tr('{cost} CP', { cost: item.cost })} />
        </>
      ),
      body: () => <StratagemText {...item} />,
    }
  },
  // `pointsTbd` is checked first, so an undecided cost isn't shown as a number. Otherwise missing
  // points read as 0.
  enhancements: ({ item, armies }, own) => ({
    title: tgRule(item.name),
    caption: joined(armiesLine(armies, own), tg(item.detachment)),
    chips: (
      <Tag accent label={item.pointsTbd ? tr('pts TBD') : tr('{points} pts', { points: item.points ?? 0 })} />
    ),
    body: () => <RulesText text={item.text} />,
  }),
  armyRules: ({ item, armies }, own) => ({
    title: tgRule(item.name),
    caption: armiesLine(armies, own),
    body: () => <RulesText text={item.description} />,
  }),
  // Core rules belong to no army, so `own` is ignored and there is no caption.
  coreRules: ({ item }) => ({
    title: placeholdersAsLetters(tg(item.title)),
    body: () => <RulesText text={placeholdersAsLetters(tg(item.text), item.defaultX)} />,
  }),
}
