import { woundThreshold } from '@/basics/dice'
import type { ThreatSituation } from '@/prefs/threatMemory'
import { customFxDef } from './customFx'
import { mean } from './dice/distributions'
import {
  armourSave,
  effectiveSkill,
  mitigate,
  neededFace,
  rollNets,
  skillNet,
  valueForModel,
} from './dice/rolls'
import { signedNumber } from './display'
import { overwatchRoll, type WeaponStrike } from './firing'
import type { EffectToggle } from './offers'
import type { AttackOutline } from './outline'
import type { DefenderInput, SideRole, WeaponInput } from './records'

// Explains each roll of a simulated attack, and lists what was assumed. The texts are in English, whatever the app's
// language.

const roll = (face: number | null): string => (face === null ? 'no roll' : `${face}+`)

const behind = (notes: readonly string[]): string => notes.map((note) => `, ${note}`).join('')

function hitLine(weapon: WeaponInput, defender: DefenderInput): string {
  const skill = effectiveSkill(weapon, defender)
  if (skill === null) return 'hits on auto'
  const name = weapon.kind === 'melee' ? 'WS' : 'BS'
  const { critHitOn = 6, missOnUnmodBelow: misses = 0, skillDelta = 0 } = weapon
  const { raw, net, cover } = skillNet(weapon, defender)
  const { hit } = rollNets(weapon, defender)
  const needed = neededFace(skill, hit, critHitOn, misses)
  const notes = [
    skillDelta ? `${signedNumber(skillDelta)} ${name}` : '',
    cover ? `cover -1 ${name}` : '',
    raw !== net ? `BS/WS change ${signedNumber(raw)} capped at ${signedNumber(net)}` : '',
    hit ? `${signedNumber(hit)} to the roll` : '',
    misses ? `an unmodified ${misses} or less misses` : '',
    critHitOn < 6 && needed !== neededFace(skill, hit, 6, misses) ? `critical hits on ${critHitOn}+` : '',
  ].filter(Boolean)
  const told = notes.length || needed !== weapon.skill ? ` (${name} ${weapon.skill}+${behind(notes)})` : ''
  return `hits on ${roll(needed)}${told}`
}

function woundLine(weapon: WeaponInput, defender: DefenderInput): string {
  const { toughness } = defender
  const { strength, critWoundOn = 6 } = weapon
  const threshold = woundThreshold(strength, toughness)
  const { wound } = rollNets(weapon, defender)
  const needed = neededFace(threshold, wound, critWoundOn)
  const notes = [
    wound ? `${signedNumber(wound)} to the roll` : '',
    critWoundOn < 6 && needed !== neededFace(threshold, wound) ? `critical wounds on ${critWoundOn}+` : '',
  ].filter(Boolean)
  const told = notes.length ? ` (${threshold}+ for S${strength} vs T${toughness}${behind(notes)})` : ''
  return `wounds T${toughness} on ${roll(needed)}${told}`
}

function saveLine(weapon: WeaponInput, defender: DefenderInput, betterAp = 0): string {
  const armour = armourSave(weapon, defender, 0, defender.save, betterAp)
  const invuln = defender.invuln ?? 7
  const used = invuln < Math.min(7, armour) ? ` / ${invuln}++ used` : ''
  return `save ${Math.min(7, armour)}+${used}${Math.min(armour, invuln) >= 7 ? ' (none)' : ''}`
}

function damageLine(weapon: WeaponInput, defender: DefenderInput): string {
  const printed = mean(weapon.damage)
  const left = mean(mitigate(weapon.damage, defender))
  const reduced =
    Math.abs(printed - left) > 1e-9 ? ` (printed ${printed.toFixed(1)}, reduced by the defender)` : ''
  return `average damage ${left.toFixed(1)}${reduced}`
}

function rerollLine({ rerollOne = [] }: WeaponInput): string {
  if (!rerollOne.length) return ''
  const title = (word: string) => word.charAt(0).toUpperCase() + word.slice(1)
  const said = (tokens: typeof rerollOne) =>
    tokens.map(({ rolls }) => `one ${rolls.map(title).join(' or ')} roll`).join(', ')
  const again = said(rerollOne.filter(({ six }) => !six))
  const sixes = said(rerollOne.filter(({ six }) => six))
  const changes = [again && `re-roll ${again}`, sixes && `turn ${sixes} into a 6`].filter(Boolean)
  const each = rerollOne.length > 1 ? 'each ' : ''
  return `${changes.join(', ')} for the unit, ${each}on the first roll it can save`
}

/** One line about a weapon's attacks: the rolls that they need, and why. */
export function mathLine({ input, defender }: WeaponStrike): string {
  const { count, name, critWoundOn = 6, critHitOn = 6, apOnCritWound = 0 } = input
  const against = valueForModel(input.fnpAgainst, 0, 7)
  const general = defender.fnp ?? 7
  const fnp = Math.min(against, general)
  const mortalsOnly = defender.fnpMortalsOnly && general <= against
  const pieces = [
    `${count > 1 ? `${count}x ` : ''}${name}: average ${mean(input.attacks).toFixed(1)} attacks per weapon`,
    hitLine(input, defender),
    woundLine(input, defender),
    saveLine(input, defender),
    apOnCritWound && !input.devastating ? `${saveLine(input, defender, apOnCritWound)} on a crit wound` : '',
    damageLine(input, defender),
    input.sustained ? 'Sustained on crits' : '',
    input.lethal ? 'Lethal crits' : '',
    input.devastating ? 'Devastating crit wounds' : '',
    rerollLine(input),
    critWoundOn < 6 ? `crit wounds on ${critWoundOn}+` : '',
    critHitOn < 6 ? `crit hits on ${critHitOn}+` : '',
    input.allHitsCrit ? 'every hit is critical' : '',
    input.allWoundsCrit ? 'every wound is critical' : '',
    fnp < 7 ? `FNP ${fnp}+${mortalsOnly ? ' vs mortal wounds' : ''}` : '',
    defender.fnpVsMortals && defender.fnpVsMortals < against
      ? `FNP ${defender.fnpVsMortals}+ vs mortal wounds`
      : '',
  ]
  return pieces.filter(Boolean).join(' | ')
}

/** The distance in inches beyond which the [CONVERSION] weapons get their bonus, such as 18. */
function conversionRange({ profiles }: AttackOutline): number {
  const converting = profiles.filter(({ enabled, keywords }) => enabled && keywords.conversion)
  const rules = converting.flatMap(({ owner }) =>
    owner.unit.abilities.filter(({ name }) => name === 'Conversion'),
  )
  return Math.max(
    0,
    ...rules.map(({ description }) => Number(/more than (\d+)"/.exec(description)?.[1] ?? 0)),
  )
}

function situationLines(situation: ThreatSituation, outline: AttackOutline, coverAffects: boolean): string[] {
  const { waivers, target, kind, attacker } = outline
  const shoots = kind === 'ranged'
  const overwatch = overwatchRoll(attacker)
  const converts = situation.beyond12 ? conversionRange(outline) : 0
  const moved = (how: string, waiver: string | undefined, otherwise: string) =>
    `attacker ${how} this turn${waiver ? `; ${waiver} keeps it eligible to shoot` : ` (${otherwise})`}`
  const lines: [unknown, string][] = [
    [situation.halfRange, 'target within half range'],
    [situation.stationary, 'attacker remained stationary'],
    [situation.advanced, moved('advanced', waivers.advanced, 'assault shooting')],
    [situation.fellBack, moved('fell back', waivers.fellBack, 'not eligible to shoot')],
    [situation.engaged, 'attacker in Engagement Range of the target (close-quarters shooting)'],
    [
      situation.charged,
      shoots
        ? 'attacker charged this turn: no effect in the Shooting phase, which comes before the charge'
        : 'attacker charged this turn',
    ],
    [situation.noLineOfSight, 'firing without line of sight'],
    [situation.indirectSpotter, 'stationary with a friendly spotter'],
    [situation.beyond12, 'target more than 12" away'],
    [converts > 12, `Conversion: target more than ${converts}" away`],
    [
      situation.overwatch && shoots,
      `firing Overwatch: hits only on an unmodified ${overwatch < 6 ? `${overwatch}+` : 6}, no Hit re-rolls (an attack that needs no Hit roll still hits)`,
    ],
    [
      situation.defenderInCover,
      coverAffects
        ? 'defender in cover'
        : 'defender in cover: no active weapon is affected (auto-hit, ignores it, or melee)',
    ],
    [
      target.profile.stealthCover,
      coverAffects
        ? 'defender has Stealth: benefit of cover applied'
        : 'defender has Stealth: benefit of cover (no active weapon is affected)',
    ],
  ]
  return lines.filter(([holds]) => holds).map(([, text]) => text)
}

/** Writes an assumption after the name of the switch that it belongs to, without repeating what both contain. */
function underName(name: string, text: string): string {
  if (name.endsWith(`: ${text}`)) return name
  const [head, tail] = text.split(': ', 2)
  return tail !== undefined && name.startsWith(head!) ? text : `${name}: ${text}`
}

export function assumptionsOf(
  situation: ThreatSituation,
  outline: AttackOutline,
  coverAffects: boolean,
  toggles: readonly EffectToggle[],
): string[] {
  const switched = toggles
    .filter(({ active, mathable, standing }) => active && mathable && !standing)
    .flatMap(({ name, assumes }) => assumes.map((text) => underName(name, text)))
  const byThemselves = [outline.attacker, outline.defender]
    .flatMap(({ effects }) => effects.filter(({ auto, byCharge, fx }) => auto || byCharge || fx?.standing))
    .flatMap(({ specs }) => specs.flatMap((spec) => spec.assumes))
  // Skip manual changes for the other role: they are left over from before the player swapped the sides.
  const byHand = (who: string, role: SideRole, keys: readonly string[]) =>
    keys.flatMap((key) => {
      const fx = customFxDef(key)
      return fx?.side === role ? [`${who}: ${fx.label} (applied by hand, not a printed rule)`] : []
    })
  return [
    ...situationLines(situation, outline, coverAffects),
    ...switched,
    ...new Set(byThemselves),
    ...outline.notes,
    ...byHand('attacker', 'attack', outline.attacker.side.customFx),
    ...byHand('defender', 'defense', outline.defender.side.customFx),
  ]
}
