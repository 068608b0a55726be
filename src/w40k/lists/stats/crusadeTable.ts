/*
 * Holds the fixed data that links Crusade rule names to what they do: effects on a unit, moments
 * for prompts and steps for weapon modifications. The three exported maps are keyed by rule name,
 * and a name that is absent simply has no automatic effect. crusadeEffects.ts looks up honours and
 * scars in CRUSADE_EFFECTS and an honour's modifications in WEAPON_MODIFICATION_STEPS. A
 * misspelled key therefore fails silently.
 */
import type { StatKey, WeaponKind, WeaponProfile, WeaponStatKey } from '@/w40k/data/records'
import type { EffectTurn } from './customEffect'

/** A point of the battle at which the tracker prompts for a rule. */
export interface CrusadePromptTime {
  phase: 'round-start' | 'command' | 'movement' | 'shooting' | 'charge' | 'fight' | 'end'
  turn: EffectTurn
  timing?: 'start'
  /** `choice` for a rule that the player may use, `reminder` for one to keep in mind. */
  prompt?: 'choice' | 'reminder'
  /**
   * The battle rounds to which the prompt is limited, as in [1] for the first round only.
   */
  rounds?: number[]
  once?: 'battle'
}

export interface CrusadeEffect {
  /** Whether only the unit's Character models have the effect. */
  ofCharacters?: true
  /**
   * Complete ability text, such as 'Scouts 9"', which crusadeScouts returns unchanged.
   */
  scouts?: string
  /**
   * Must begin with the number, as in '6+', because crusadeEffects.ts parses the leading digits
   * into a roll. The same goes for `invuln`.
   */
  fnp?: string
  invuln?: string
  weaponKeywords?: { kind: WeaponKind; keywords: string[] }
  /**
   * Signed differences that go into a StatMod as they are. Unlike the steps of a CustomEffect,
   * they aren't reversed for characteristics where lower is better, so a new entry must already
   * have the right sign.
   */
  statDelta?: Partial<Record<StatKey, number>>
  /**
   * A unit is prompted only if the rule's text is also found in the printed tables.
   */
  windows?: CrusadePromptTime[]
  /**
   * Returned by crusadeWeapons, and only if the entry is an honour.
   */
  weapon?: WeaponProfile
}

/**
 * Shared by several entries, some of which spread it and replace one field. Change a copy for one
 * rule, because an edit here changes them all.
 */
const OPENING: CrusadePromptTime = { phase: 'round-start', turn: 'your', prompt: 'choice', rounds: [1] }
const COMMAND: CrusadePromptTime = { phase: 'command', turn: 'your', timing: 'start', prompt: 'reminder' }

/**
 * An entry may combine several fields, and each consumer reads just the ones it needs: Deadly
 * Combatant has a Character restriction and a weapon keyword, while Fatigued has only OC -1.
 */
export const CRUSADE_EFFECTS: ReadonlyMap<string, CrusadeEffect> = new Map<string, CrusadeEffect>([
  ['Born Hunter', { scouts: 'Scouts 9"' }],
  ['Vanguard Espionage', { scouts: 'Scouts 9"' }],
  ['Bio-acid Burns', { ofCharacters: true, fnp: '5+' }],
  ['Battle-scarred Resistance', { fnp: '6+' }],
  ['Blessed Hull', { invuln: '5+' }],
  [
    'Deadly Combatant',
    { ofCharacters: true, weaponKeywords: { kind: 'melee', keywords: ['Sustained Hits 1'] } },
  ],
  ['Archeotech Power Cell', { statDelta: { M: 2 } }],
  ["Hunter's Celerity", { statDelta: { M: 2 } }],
  ['Crippling Damage', { statDelta: { M: -1 } }],
  ['Obdurate Obedience', { statDelta: { OC: 1 } }],
  ['Fatigued', { statDelta: { OC: -1 } }],
  ['Auto-repair Nodes', { windows: [COMMAND] }],
  ['Crimson Medallion of Bastior', { windows: [COMMAND] }],
  ['Headhunters', { windows: [OPENING] }],
  ['Biosplint Gland', { windows: [{ phase: 'charge', turn: 'your', prompt: 'choice' }] }],
  [
    'Lantern of Detestation',
    { windows: [{ phase: 'movement', turn: 'opponent', timing: 'start', prompt: 'reminder' }] },
  ],
  ['Gheist Prism Field', { windows: [{ phase: 'movement', turn: 'your', prompt: 'choice' }] }],
  ['Vertebrax of Vodun', { windows: [{ ...COMMAND, prompt: 'choice' }] }],
  [
    'Vortex Grenade',
    {
      weapon: {
        name: 'Vortex Grenade',
        kind: 'ranged',
        range: '6"',
        a: '1',
        skill: '2+',
        s: '*',
        ap: '*',
        d: '*',
        keywords: ['Assault'],
        ref: true,
      },
    },
  ],
])

/**
 * Used together with TURN_END for Agendas that prompt twice, first for the choice and later as a
 * reminder. Forward Observers moves the second prompt to the opponent's turn by overriding `turn`.
 */
const SHOOTING_START: CrusadePromptTime = {
  phase: 'shooting',
  turn: 'your',
  timing: 'start',
  prompt: 'choice',
}
const TURN_END: CrusadePromptTime = { phase: 'end', turn: 'your', prompt: 'reminder' }

/** When the tracker prompts for each Agenda and blessing. */
export const CRUSADE_GAME_WINDOWS: ReadonlyMap<string, CrusadePromptTime[]> = new Map<
  string,
  CrusadePromptTime[]
>([
  ['Battlefield Survivors', [OPENING]],
  ['Critical Objectives', [{ ...OPENING, prompt: 'reminder' }]],
  ['Outmanoeuvre', [OPENING]],
  ['Hellfire Shells', [OPENING]],
  ['Cleanse Infestation', [SHOOTING_START, TURN_END]],
  ['Forward Observers', [SHOOTING_START, { ...TURN_END, turn: 'opponent' }]],
  ['Recover Mission Archives', [SHOOTING_START, TURN_END]],
  ['Critical Strike', [{ phase: 'charge', turn: 'your', timing: 'start', prompt: 'choice', once: 'battle' }]],
  ['Dedication to the Cause', [{ phase: 'command', turn: 'your' }]],
  ['Prepared Positions', [{ phase: 'shooting', turn: 'opponent', rounds: [1] }]],
])

/**
 * The signs follow each characteristic: a lower skill roll and a more negative AP are better, so
 * those steps are -1, while strength, damage and attacks go up by 1. With Finely Balanced, a skill
 * of 3+ is meant to become 2+.
 */
export const WEAPON_MODIFICATION_STEPS: ReadonlyMap<string, Partial<Record<WeaponStatKey, number>>> = new Map<
  string,
  Partial<Record<WeaponStatKey, number>>
>([
  ['Finely Balanced', { skill: -1 }],
  ['Brutal', { s: 1 }],
  ['Armour Piercing', { ap: -1 }],
  ['Master-worked', { d: 1 }],
  ['Heirloom', { a: 1 }],
])
