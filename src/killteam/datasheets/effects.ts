import { joinWithColon, tr } from '@/i18n/tr'
import { isInjured } from '../data/game'
import type { KTEffect, KTOperative, KTRule, KTTeamRules, KTWeapon } from '../data/records'
import { categoryRulesOf, datacardRules, type KTChoices, rulePicksOf, unpickedOptions } from '../data/rules'

// Applies the effects of rules to a datacard.

export interface KTEffectSource {
  name: string
  fx: KTEffect[]
}

export interface KTRulesInForce {
  choices?: KTChoices
  /** Names of the ploys used in this turning point. */
  ploys?: readonly string[]
  equipment?: readonly string[]
  /** Abilities of any team member that affect the whole team. */
  forTeam?: readonly KTRule[]
}

/** One effect that isn't part of the card's figures, and the rule that it comes from. */
export interface KTListedEffect {
  source: string
  fx: KTEffect
}

export interface KTEffectiveCard {
  apl: number
  move: string
  save: string
  wounds: number
  weapons: KTWeapon[]
  injured: boolean
  /**
   * Whether an injury reduces the operative's Move; false if a rule prevents this. `hitsWorse` is the same for its Hit.
   */
  isSlower: boolean
  hitsWorse: boolean
  /** Effects that need a condition, and re-rolls of attack dice. */
  conditional: KTListedEffect[]
  defence: KTListedEffect[]
  changedBy: string[]
}

const own = (name: string, fx: KTEffect[] | undefined): KTEffectSource[] => (fx?.length ? [{ name, fx }] : [])

/** The effects of a rule; if it has options, those of the picked ones, or of all if `picked` is undefined. */
const effectsOfRule = (rule: KTRule, picked?: readonly string[]): KTEffectSource[] =>
  rule.options
    ? rule.options
        .filter(({ name }) => !picked || picked.includes(name))
        .flatMap((option) => own(joinWithColon(rule.name, option.name), option.fx))
    : own(rule.name, rule.fx)

const asksForPick = ({ when, picks }: KTRule): boolean =>
  picks !== 0 && (when.includes('select') || when.includes('gambit'))

export function fxFitsOperative({ only, except }: KTEffect, { keywords }: KTOperative): boolean {
  const has = (keyword: string) => keywords.includes(keyword)
  return (!only || only.some(has)) && !except?.some(has)
}

export function sourcesFor(
  rules: KTTeamRules | undefined,
  op: KTOperative,
  { choices, ploys = [], equipment = [], forTeam = [] }: KTRulesInForce,
  moreEquipment: readonly KTRule[] = [],
): KTEffectSource[] {
  if (!rules) return []
  const { ability } = datacardRules(rules, op, unpickedOptions(rules, choices))
  const takesWeapons = ![...ability, ...categoryRulesOf(rules, op)].some(({ cardWeapons }) => cardWeapons)
  const sources = [
    ...rules.rules.flatMap((rule) =>
      effectsOfRule(rule, asksForPick(rule) ? rulePicksOf(choices, rule.name) : undefined),
    ),
    ...rules.strategy
      .filter(({ name }) => ploys.includes(name))
      .flatMap((rule) => effectsOfRule(rule, rulePicksOf(choices, rule.name))),
    ...[...rules.equipment, ...moreEquipment]
      .filter(({ name }) => equipment.includes(name))
      .flatMap(({ name, fx }) => own(name, takesWeapons ? fx : fx?.filter(({ weapon }) => !weapon))),
    ...[...new Set([...forTeam, ...ability])].flatMap((rule) => effectsOfRule(rule)),
  ]
  return sources.flatMap(({ name, fx }) =>
    own(
      name,
      fx.filter((each) => fxFitsOperative(each, op)),
    ),
  )
}

export const isWeaponFx = ({ wr, atk, hit, dmg, normal, crit }: KTEffect): boolean =>
  typeof crit === 'number' || [wr, atk, hit, dmg, normal].some((value) => value !== undefined)

export function fxFitsWeapon(
  { on, match, not, has }: KTEffect,
  { name, melee, wr }: Omit<KTWeapon, 'id'>,
): boolean {
  if (on && (on === 'melee') !== melee) return false
  const holds = (text: string, word: string) => text.toLowerCase().includes(word.toLowerCase())
  return (
    (match === undefined || holds(name, match)) &&
    (not === undefined || !holds(name, not)) &&
    (has === undefined || holds(wr, has))
  )
}

/** False for an effect on weapons if the operative carries none that it could change. */
export const effectFitsWeapons = (fx: KTEffect, { weapons }: Pick<KTOperative, 'weapons'>): boolean =>
  !isWeaponFx(fx) || weapons.some((weapon) => fxFitsWeapon(fx, weapon))

const leading = (text: string): number => Number.parseInt(text, 10) || 0

/** Improves a target such as "3+" by a number of steps, or worsens it if the number is negative. */
export function improveTarget(target: string, steps: number, best = 2): string {
  const now = leading(target)
  return now ? `${Math.min(6, Math.max(best, now - steps))}+` : target
}

/** Reads the kind and the figure from a rule such as "Lethal 5+" or `2" Devastating 1`; most have no figure. */
function readRule(rule: string): { kind: string; figure: number } {
  const [, name = rule, figure = 0] = /^(?:\d+" )?(.+) (\d+)["+]?$/.exec(rule) ?? []
  return { kind: name.toLowerCase(), figure: Number(figure) }
}

/** The better of two rules of one kind. */
function betterRule(had: string, rule: string): string {
  const [{ kind, figure: before }, { figure }] = [readRule(had), readRule(rule)]
  if (kind === 'accurate') return `Accurate ${Math.max(2, before, figure)}`
  // If the numbers are the same, keep the longer text: `2" Devastating 1` is better than "Devastating 1".
  if (figure === before) return rule.length > had.length ? rule : had
  const isLower = kind === 'lethal' || kind === 'range'
  return figure < before === isLower ? rule : had
}

/** Adds weapon rules to a weapon's own, keeping only the better one of each kind. */
export function addRules(text: string, rules: string): string {
  const byKind = new Map<string, string>()
  for (const rule of `${text}, ${rules}`.split(', ').filter(Boolean)) {
    const { kind } = readRule(rule)
    const had = byKind.get(kind)
    byKind.set(kind, had ? betterRule(had, rule) : rule)
  }
  return [...byKind.values()].join(', ')
}

export function applyWeaponFx<W extends Omit<KTWeapon, 'id'>>(weapon: W, fx: KTEffect): W {
  const changed: Partial<KTWeapon> = {}
  if (fx.wr) changed.wr = addRules(weapon.wr, fx.wr)
  if (fx.atk !== undefined) {
    changed.atk = String(Math.min(leading(weapon.atk) + fx.atk, fx.max ?? Number.POSITIVE_INFINITY))
  }
  if (fx.hit !== undefined) changed.hit = improveTarget(weapon.hit, fx.hit, fx.max ?? 2)
  const crit = typeof fx.crit === 'number' ? fx.crit : undefined
  if ([fx.dmg, fx.normal, crit].some((value) => value !== undefined)) {
    const [normal = 0, critical = 0] = weapon.dmg.split('/').map(leading)
    const steps = [fx.normal ?? fx.dmg ?? 0, crit ?? fx.dmg ?? 0]
    changed.dmg = [normal + steps[0]!, critical + steps[1]!]
      .map((value) => Math.max(0, Math.min(value, fx.max ?? value)))
      .join('/')
  }
  return Object.keys(changed).length ? { ...weapon, ...changed } : weapon
}

const isDefence = ({ reroll, dr, cover, kept, dcrit, ignoreWr }: KTEffect): boolean =>
  reroll === 'defence' || [dr, cover, kept, dcrit].some((value) => value !== undefined) || Boolean(ignoreWr)

/**
 * Applies the rules in force to an operative's datacard. The weapons and save in `card` must be those of its loadout.
 */
export function effectiveCard(
  card: KTOperative,
  sources: readonly KTEffectSource[],
  { wounds = card.wounds, aplDelta = 0 }: { wounds?: number; aplDelta?: number } = {},
): KTEffectiveCard {
  let { apl, save, weapons } = card
  let move = leading(card.move)
  let aplCap: number | undefined
  const injured = isInjured(wounds, card.wounds)
  /** Effects that let the operative ignore being injured: fully, only for its Move, or only for some weapons. */
  const spared: KTEffect[] = []
  const conditional: KTListedEffect[] = []
  const defence: KTListedEffect[] = []
  const changedBy = new Set<string>()

  /** Applies an effect to the card's figures, and tells whether it changed any. */
  function changes(fx: KTEffect): boolean {
    let changed = Boolean(fx.apl || fx.move || fx.save)
    if (fx.apl) {
      apl += fx.apl
      aplCap = fx.max ?? aplCap
    }
    move += fx.move ?? 0
    if (fx.save) save = improveTarget(save, fx.save)
    if (isWeaponFx(fx) && weapons.some((weapon) => fxFitsWeapon(fx, weapon))) {
      weapons = weapons.map((weapon) => (fxFitsWeapon(fx, weapon) ? applyWeaponFx(weapon, fx) : weapon))
      changed = true
    }
    return changed
  }

  const listed = sources.flatMap(({ name: source, fx: effects }) => effects.map((fx) => ({ source, fx })))
  // Weapons that rules add come first, so that effects on weapons apply to them, too.
  for (const { source, fx } of listed.sort((a, b) => Number(!a.fx.weapon) - Number(!b.fx.weapon))) {
    if (fx.if) {
      if (effectFitsWeapons(fx, { weapons })) conditional.push({ source, fx })
    } else if (isDefence(fx)) defence.push({ source, fx })
    else if (fx.reroll) conditional.push({ source, fx })
    else if (fx.weapon) {
      const { name } = fx.weapon
      // Skip a weapon that the operative already carries: the version on its own datacard is better.
      if (card.weapons.some((weapon) => weapon.name === name)) continue
      const id = `fx-${name}`
      // Abilities come after equipment, so a Grenadier's better grenades replace those of the team's equipment.
      weapons = [...weapons.filter((weapon) => weapon.id !== id), { ...fx.weapon, id }]
      changedBy.add(source)
    } else if (fx.noInjury) {
      spared.push(fx)
      if (injured) changedBy.add(source)
    } else if (changes(fx)) changedBy.add(source)
  }

  const isSlower = injured && !spared.some(({ noInjury, on, match }) => noInjury === 'move' || !(on || match))
  if (isSlower) move -= 2
  const isWorse = (weapon: KTWeapon) =>
    injured && !spared.some((fx) => fx.noInjury === true && fxFitsWeapon(fx, weapon))
  const hitsWorse = weapons.some(isWorse)
  apl += aplDelta
  if (aplCap !== undefined) apl = Math.min(apl, Math.max(aplCap, card.apl))
  return {
    apl: Math.max(0, apl),
    move: `${Math.max(0, move)}"`,
    save,
    wounds: card.wounds,
    weapons: weapons.map((weapon) =>
      isWorse(weapon) ? { ...weapon, hit: improveTarget(weapon.hit, -1) } : weapon,
    ),
    injured,
    isSlower,
    hitsWorse,
    conditional,
    defence,
    changedBy: [...changedBy],
  }
}

const signed = (value: number, unit = ''): string => `${value > 0 ? '+' : ''}${value}${unit}`

const rerollWords = (attack: boolean, how: KTEffect['how']): string => {
  if (how === 'one') return attack ? tr('Re-roll one attack dice') : tr('Re-roll one defence dice')
  if (how === 'any') return attack ? tr('Re-roll any attack dice') : tr('Re-roll any defence dice')
  return attack ? tr('Re-roll attack dice of one result') : tr('Re-roll defence dice of one result')
}

/** Describes an effect in a few words. If it changes several things, only the first is named. */
export function fxWords(fx: KTEffect): string {
  const damage = fx.normal ?? fx.dmg ?? (typeof fx.crit === 'number' ? fx.crit : undefined)
  if (fx.wr) return fx.wr
  if (fx.atk) return tr('{n} Atk', { n: signed(fx.atk) })
  if (fx.hit) {
    return fx.hit > 0 ? tr('Hit {n} better', { n: fx.hit }) : tr('Hit {n} worse', { n: -fx.hit })
  }
  if (damage !== undefined) return tr('{n} Dmg', { n: signed(damage) })
  if (fx.apl) return tr('{n} APL', { n: signed(fx.apl) })
  if (fx.move) return tr('{n} Move', { n: signed(fx.move, '"') })
  if (fx.save) {
    return fx.save > 0 ? tr('Save {n} better', { n: fx.save }) : tr('Save {n} worse', { n: -fx.save })
  }
  if (fx.reroll) return rerollWords(fx.reroll === 'attack', fx.how)
  if (fx.dr) return tr('{n} less damage from {min} or more', { n: fx.dr, min: fx.min ?? 1 })
  if (fx.cover) return tr('One more cover save')
  if (fx.kept) {
    return fx.kept === 'crit' ? tr('One critical save without a roll') : tr('One normal save without a roll')
  }
  if (fx.dcrit) return tr('Defence {n}+ are critical', { n: fx.dcrit })
  if (fx.ignoreWr) return tr('Ignores {rule}', { rule: fx.ignoreWr })
  if (fx.noInjury) return tr('Ignores being injured')
  return fx.weapon?.name ?? ''
}
