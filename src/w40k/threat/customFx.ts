/*
 * Holds a fixed table of manual changes to an attack and turns the player's choice of them into
 * effects. The choice itself is a plain list of keys that callers own and pass in.
 * `toggleCustomFx` gives the next list after a click, and `customSpecs` looks the keys up and
 * returns the effects for one side. Both use the same lookup by key, while `customFxGroups` offers
 * the table by side and heading.
 */
import { groupBy } from '@/basics/grouping'
import { trk } from '@/i18n/tr'
import type { EffectSpec, SideRole } from './records'

// Changes that the player switches on by hand: for rules that the app doesn't know, or to try something out.

export interface CustomFx {
  /**
   * Identifies the change in the player's list of keys. It has to be unique across both sides,
   * hence 'dhit-1' for the defender next to 'hit-1' for the attacker.
   */
  key: string
  label: string
  side: SideRole
  group: string
  /**
   * Carries the same `side` as the change itself, because `rows` fills in both from one argument.
   */
  spec: EffectSpec
  /** Only one of the changes with the same key can be on. */
  exclusiveKey?: string
}

/**
 * `side` and `assumes` are left out because `rows` adds them, so an entry can't contradict the
 * side of its group.
 */
type Row = [key: string, label: string, spec: Omit<EffectSpec, 'side' | 'assumes'>, exclusiveKey?: string]

const rows = (side: SideRole, group: string, list: Row[]): CustomFx[] =>
  list.map(([key, label, spec, exclusiveKey]) => ({
    key,
    label,
    side,
    group,
    spec: { side, assumes: [], ...spec },
    exclusiveKey,
  }))

/**
 * Entries that share their last element replace each other, such as 'inv4' and 'inv5' with 'inv'.
 * Entries without it combine freely. 'fnp' and 'fnpm' differ, so a general Feel No Pain can be on
 * together with one against mortal wounds.
 */
export const CUSTOM_FX: readonly CustomFx[] = [
  ...rows('attack', trk('Rolls'), [
    ['hit+1', trk('+1 To Hit'), { hitMod: 1 }, 'hit'],
    ['hit+2', trk('+2 To Hit'), { hitMod: 2 }, 'hit'],
    ['hit-1', trk('−1 To Hit'), { hitMod: -1 }, 'hit'],
    ['wound+1', trk('+1 To Wound'), { woundMod: 1 }, 'wound'],
    ['wound+2', trk('+2 To Wound'), { woundMod: 2 }, 'wound'],
    ['wound-1', trk('−1 To Wound'), { woundMod: -1 }, 'wound'],
    ['bs+1', trk('+1 Ballistic Skill'), { skillImprove: 1, scopeKind: 'ranged' }],
    ['ws+1', trk('+1 Weapon Skill'), { skillImprove: 1, scopeKind: 'melee' }],
    ['rrhit1', trk('Re-roll Hit Rolls Of 1'), { rerollHit: 'ones' }, 'rrhit'],
    ['rrhitf', trk('Re-roll Failed Hits'), { rerollHit: 'failed' }, 'rrhit'],
    ['rrwound1', trk('Re-roll Wound Rolls Of 1'), { rerollWound: 'ones' }, 'rrwound'],
    ['rrwoundf', trk('Re-roll Failed Wounds'), { rerollWound: 'failed' }, 'rrwound'],
    ['rr1hit', trk('Re-roll One Hit Roll'), { rerollOne: [['hit']], rerollOneKey: 'custom: one Hit roll' }],
    [
      'rr1wound',
      trk('Re-roll One Wound Roll'),
      { rerollOne: [['wound']], rerollOneKey: 'custom: one Wound roll' },
    ],
    [
      'rr1dmg',
      trk('Re-roll One Damage Roll'),
      { rerollOne: [['damage']], rerollOneKey: 'custom: one Damage roll' },
    ],
  ]),
  ...rows('attack', trk('Criticals'), [
    ['crith5', trk('Critical Hits On 5+'), { critHitOn: 5 }, 'crith'],
    ['crith4', trk('Critical Hits On 4+'), { critHitOn: 4 }, 'crith'],
    ['critw5', trk('Critical Wounds On 5+'), { critWoundOn: 5 }, 'critw'],
    ['critw4', trk('Critical Wounds On 4+'), { critWoundOn: 4 }, 'critw'],
    ['critw3', trk('Critical Wounds On 3+'), { critWoundOn: 3 }, 'critw'],
    ['critw2', trk('Critical Wounds On 2+'), { critWoundOn: 2 }, 'critw'],
  ]),
  ...rows('attack', trk('Granted Keywords'), [
    ['sus1', trk('Sustained Hits 1'), { addKeywords: ['Sustained Hits 1'] }, 'sus'],
    ['sus2', trk('Sustained Hits 2'), { addKeywords: ['Sustained Hits 2'] }, 'sus'],
    ['lethal', trk('Lethal Hits'), { addKeywords: ['Lethal Hits'] }],
    ['devast', trk('Devastating Wounds'), { addKeywords: ['Devastating Wounds'] }],
    ['twin', trk('Twin-linked'), { addKeywords: ['Twin-linked'] }],
    ['ignorecover', trk('Ignores Cover'), { addKeywords: ['Ignores Cover'] }],
    ['lance', trk('Lance'), { addKeywords: ['Lance'] }],
  ]),
  ...rows('attack', trk('Weapon Profile'), [
    ['ap1', trk('+1 AP'), { improveAp: 1 }, 'ap'],
    ['ap2', trk('+2 AP'), { improveAp: 2 }, 'ap'],
    ['str+1', trk('+1 Strength'), { strengthDelta: 1 }, 'str'],
    ['str+2', trk('+2 Strength'), { strengthDelta: 2 }, 'str'],
    ['str-1', trk('−1 Strength'), { strengthDelta: -1 }, 'str'],
    ['dmg+1', trk('+1 Damage'), { damageDelta: 1 }],
    ['atk+1', trk('+1 Attack'), { attacksDelta: 1 }, 'atk'],
    ['atk+2', trk('+2 Attacks'), { attacksDelta: 2 }, 'atk'],
  ]),
  ...rows('attack', trk('Against The Target'), [
    ['tgtT-1', trk('−1 Target Toughness'), { targetToughnessDelta: -1 }],
    ['tgtSv-1', trk('−1 Target Save'), { targetSaveMod: -1 }],
  ]),
  ...rows('defense', trk('Rolls Against It'), [
    ['dhit-1', trk('−1 To Be Hit'), { defHitMod: -1 }],
    ['dwound-1', trk('−1 To Be Wounded'), { defWoundMod: -1 }],
  ]),
  ...rows('defense', trk('Saves'), [
    ['sv+1', trk('+1 Armour Save'), { saveImprove: 1 }],
    ['inv4', trk('4+ Invulnerable Save'), { invuln: 4 }, 'inv'],
    ['inv5', trk('5+ Invulnerable Save'), { invuln: 5 }, 'inv'],
    ['inv6', trk('6+ Invulnerable Save'), { invuln: 6 }, 'inv'],
    ['apworsen1', trk('Incoming AP Worsened By 1'), { apWorsen: 1 }],
  ]),
  ...rows('defense', trk('Damage Taken'), [
    ['fnp4', trk('Feel No Pain 4+'), { fnp: 4 }, 'fnp'],
    ['fnp5', trk('Feel No Pain 5+'), { fnp: 5 }, 'fnp'],
    ['fnp6', trk('Feel No Pain 6+'), { fnp: 6 }, 'fnp'],
    ['fnpm4', trk('Feel No Pain 4+ Against Mortal Wounds'), { fnp: 4, fnpMortalsOnly: true }, 'fnpm'],
    ['fnpm5', trk('Feel No Pain 5+ Against Mortal Wounds'), { fnp: 5, fnpMortalsOnly: true }, 'fnpm'],
    ['fnpm6', trk('Feel No Pain 6+ Against Mortal Wounds'), { fnp: 6, fnpMortalsOnly: true }, 'fnpm'],
    ['dmgred1', trk('−1 Damage'), { damageReduce: 1 }, 'dred'],
    ['halve', trk('Halve Damage'), { halveDamage: true }, 'dred'],
    ['tough+1', trk('+1 Toughness'), { toughnessDelta: 1 }],
  ]),
]

/**
 * If two entries had the same key, the later one would hide the earlier one here, though both
 * would still be in `CUSTOM_FX`.
 */
const byKey = new Map(CUSTOM_FX.map((fx) => [fx.key, fx]))

export const customFxDef = (key: string): CustomFx | undefined => byKey.get(key)

/**
 * The effects that the player switched on by hand for this side of the attack, such as "+1 Toughness", the latest last.
 */
export const customSpecs = (
  keys: readonly string[],
  side: SideRole,
): { spec: EffectSpec; source: string }[] =>
  keys.flatMap((key) => {
    const fx = byKey.get(key)
    // Skips changes of the other side as well as keys that aren't in the table, for which `fx` is
    // undefined. The order of `keys` is kept.
    return fx?.side === side ? [{ spec: fx.spec, source: `Custom: ${fx.label}` }] : []
  })

const groupsOf = (side: SideRole) =>
  [...groupBy(CUSTOM_FX, (fx) => (fx.side === side ? fx.group : undefined))].map(([group, defs]) => ({
    group,
    defs,
  }))

/**
 * Built once when the module loads, so repeated calls of `customFxGroups` return the same arrays.
 * Callers must not modify them.
 */
const GROUPS = { attack: groupsOf('attack'), defense: groupsOf('defense') }

export const customFxGroups = (side: SideRole): { group: string; defs: CustomFx[] }[] => GROUPS[side]

/** Switches an effect on or off. Switching on "Feel No Pain 4+" turns off "Feel No Pain 5+". */
export function toggleCustomFx(keys: readonly string[], key: string): string[] {
  // Switching off needs no lookup, so a key that is no longer in the table can still be removed.
  if (keys.includes(key)) return keys.filter((on) => on !== key)
  const fx = byKey.get(key)
  const excludes = (on: string) => {
    const other = byKey.get(on)
    // The check for an `exclusiveKey` comes first because two missing ones would count as equal:
    // without it, switching on 'lance' would turn off 'twin'.
    return Boolean(fx?.exclusiveKey) && other?.side === fx?.side && other?.exclusiveKey === fx?.exclusiveKey
  }
  // Builds a new list with the latest key at the end. From ['fnp5', 'tough+1'], switching on
  // 'fnp4' gives ['tough+1', 'fnp4'].
  return [...keys.filter((on) => !excludes(on)), key]
}
