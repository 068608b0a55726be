import { expect, test } from 'vitest'
import type { SideSetup, ThreatSituation } from '@/prefs/threatMemory'
import { getFactionData } from '@/w40k/data/registry'
import { entry, list } from '@/w40k/lists/testing'
import type { ThreatPhase } from '../records'
import { runThreat } from '../run'
import { resolveSide } from '../sides'
import { blankSide } from '../state'
import { supportScopeAdmits } from './supportScope'

/** Rules of the game data as they count in a run. */

const idOf = (faction: string, name: string) =>
  getFactionData('11e', faction)!.units.find((unit) => unit.name === name)!.id

const side = (faction: string, name: string, more: Partial<SideSetup> = {}) =>
  resolveSide({ ...blankSide(), factionId: faction, unitId: idOf(faction, name), ...more }, [], '11e')!.side

type Side = ReturnType<typeof side>

const run = (attacker: Side, defender: Side, phase: ThreatPhase = 'shooting', how: ThreatSituation = {}) =>
  runThreat(attacker, defender, phase, how)
const damage = (...attack: Parameters<typeof run>) => run(...attack).result!.expEffectiveDamage
const names = (toggles: readonly { name: string; mathable: boolean }[]) =>
  toggles.filter(({ mathable }) => mathable).map(({ name }) => name)

const termagants = side('tyranids', 'Termagants')
const boyz = side('orks', 'Boyz')

test('a re-roll that grows: the ones always, the rest as a switch', () => {
  const target = side('space-marines', 'Intercessor Squad')
  const immortals = side('necrons', 'Immortals')
  const { attackerToggles, assumptions } = run(immortals, target)
  const [more] = names(attackerToggles)
  expect(more).toMatch(/^Implacable Eradication: /)
  expect(assumptions).toContain('Implacable Eradication (datasheet ability)')
  expect(damage(side('necrons', 'Immortals', { activeStrats: [more!] }), target)).toBeGreaterThan(
    damage(immortals, target),
  )
})

test('an Order counts for the weapons it names, and one at a time', () => {
  const order = (name: string) => `Voice Of Command: ${name}`
  const cadians = (...orders: string[]) =>
    side('astra-militarum', 'Cadian Shock Troops', { activeStrats: orders.map(order) })
  const volley = 'First Rank, Fire! Second Rank, Fire!'
  expect(damage(cadians(), termagants)).toBeCloseTo(1.666667, 6)
  expect(damage(cadians(volley), termagants)).toBeCloseTo(3.166603, 6)
  const both = run(cadians(volley, 'Take Aim!'), termagants).attackerToggles
  expect(both.filter(({ active }) => active).map(({ name }) => name)).toEqual([order('Take Aim!')])
})

test('what a rule asks of the target needs no tap', () => {
  const cadians = side('astra-militarum', 'Cadian Shock Troops', { detachmentNames: ['Combined Arms'] })
  const isLethal = (target: Side) => run(cadians, target).math.every(({ input }) => input.lethal)
  expect([isLethal(termagants), isLethal(side('tyranids', 'Carnifexes'))]).toEqual([true, false])
})

test('a stratagem counts against the targets that it names', () => {
  const wounds = (target: Side) =>
    run(
      side('space-marines', 'Intercessor Squad', {
        detachmentNames: ['Ceramite Sentinels'],
        activeStrats: ['Priority Strike'],
      }),
      target,
    ).math.map(({ input }) => input.woundMod ?? 0)
  expect(new Set(wounds(boyz))).toEqual(new Set([0]))
  expect(new Set(wounds(side('orks', 'Gorkanaut')))).toEqual(new Set([1]))
})

test('a target may have to have two keywords at once', () => {
  const rerolls = (target: string) =>
    run(side('thousand-sons', 'Daemon Prince of Tzeentch with wings'), side('space-marines', target), 'fight')
      .math[0]!.input.rerollHit
  expect([rerolls('Captain'), rerolls('Librarian')]).toEqual(['ones', 'failed'])
})

test('a detachment rule that names its units on its card alone is for them', () => {
  const fires = (unit: string) =>
    run(side('death-guard', unit, { detachmentNames: ['Contagion Engines'] }), boyz, 'shooting', {
      advanced: true,
    }).result !== null
  expect([fires('Helbrute'), fires('Plague Marines')]).toEqual([true, false])
})

test('below Starting Strength or Below half: one switch, never both', () => {
  const on = run(side('tyranids', 'Carnifexes', { detachmentNames: ['Crusher Stampede'] }), boyz, 'fight')
  const tiers = on.attackerToggles.filter(({ name }) => name.startsWith('Enraged Behemoths'))
  expect(tiers).toHaveLength(2)
  expect(new Set(tiers.map(({ exclusiveKey }) => exclusiveKey)).size).toBe(1)
  expect(tiers[0]!.exclusiveKey).toBeDefined()
})

test('an army rule is for those who have it', () => {
  const stances = (unit: string, phase: ThreatPhase) =>
    names(run(side('adeptus-custodes', unit), boyz, phase).attackerToggles).filter((name) =>
      name.startsWith("Martial Ka'tah"),
    )
  expect(stances('Allarus Custodians', 'fight')).toContain("Martial Ka'tah: Dacatarai")
  expect(stances('Allarus Custodians', 'shooting')).not.toContain("Martial Ka'tah: Dacatarai")
  expect(stances('Witchseeker Squad', 'fight')).toEqual([])
})

test('all parts of a rule count under its one switch', () => {
  const activeStrats = ['Doctrina Imperatives: Conqueror Imperative']
  const [weapon] = run(side('adeptus-mechanicus', 'Skitarii Rangers', { activeStrats }), boyz, 'fight').math
  expect(weapon!.input).toMatchObject({ skillDelta: 1, ap: -1 })
})

test('a rule that lets units shoot after they Fell Back needs no tap, and is named', () => {
  const { result, assumptions } = run(side('emperors-children', 'Noise Marines'), termagants, 'shooting', {
    fellBack: true,
  })
  expect(result).not.toBeNull()
  expect(assumptions.join()).toContain('Thrill Seekers')
})

test('only marks that the unit can have are offered', () => {
  const marks = (unit: string) => {
    const attacker = side('chaos-space-marines', unit, { detachmentNames: ['Pactbound Zealots'] })
    return names(run(attacker, boyz, 'fight').attackerToggles).filter((name) =>
      name.startsWith('Marks of Chaos'),
    )
  }
  expect(marks('Legionaries')).toContain('Marks of Chaos: Khorne')
  expect(marks('Sorcerer')).not.toContain('Marks of Chaos: Khorne')
  expect(marks('Sorcerer')).toContain('Marks of Chaos: Slaanesh')
})

test('a character gives its unit what it has while leading, and nothing alone', () => {
  const unit = (uid: string, name: string) => entry(uid, { unitId: idOf('astra-militarum', name), name })
  const told = (attachedToUid?: string) => {
    const units = [
      unit('squad', 'Cadian Shock Troops'),
      { ...unit('leader', 'Cadian Castellan'), attachedToUid },
    ]
    const roster = list(units, { factionId: 'astra-militarum' })
    const setup = { ...blankSide(), source: 'roster' as const, rosterId: roster.id, unitUid: 'leader' }
    return run(resolveSide(setup, [roster], '11e')!.side, termagants).assumptions.join()
  }
  expect(told('squad')).toContain('Senior Officer')
  expect(told()).not.toContain('Senior Officer')
})

test('support reaches units by their keywords, whoever of the family has them', () => {
  const unit = (faction: string, name: string) => ({
    factionId: faction,
    unit: getFactionData('11e', faction)!.units.find((row) => row.name === name)!,
  })
  const scope = { phrases: ['ORKS INFANTRY'], excludeKeywords: ['Character'] }
  expect(supportScopeAdmits(scope, [unit('orks', 'Boyz')])).toBe(true)
  expect(supportScopeAdmits(scope, [unit('orks', 'Boyz'), unit('orks', 'Warboss')])).toBe(false)
  expect(supportScopeAdmits(scope, [unit('necrons', 'Immortals')])).toBe(false)
  expect(supportScopeAdmits({ phrases: ['Heretic Astartes'] }, [unit('death-guard', 'Plague Marines')])).toBe(
    true,
  )
})
