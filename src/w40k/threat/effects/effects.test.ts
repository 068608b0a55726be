/*
 * Sends units from the game data through the whole threat calculation and checks the outcome of
 * single rules. `side` and `led` turn unit names and a setup into resolved sides, `run` hands two
 * of them to `runThreat`, and the tests read averages, weapon inputs, switches or assumptions from
 * what comes back. Rules are switched by name in `activeStrats`: the name of a switch that is off
 * by default turns it on, and the name of one that is on by default turns it off. A few tests call
 * `gatheredEffects` or `supportScopeAdmits` directly instead.
 */
import { expect, test } from 'vitest'
import type { SideSetup, ThreatSituation } from '@/prefs/threatMemory'
import { getFactionData } from '@/w40k/data/registry'
import { stubTenthEdition } from '@/w40k/data/testing'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { entry, list } from '@/w40k/lists/testing'
import { mean } from '../dice/distributions'
import { gatheredEffects } from '../gather'
import type { ThreatPhase } from '../records'
import { runThreat } from '../run'
import { resolveSide } from '../sides'
import { blankSide } from '../state'
import { supportScopeAdmits } from './supportScope'

// Tests rules from the game data by calculating whole attacks of one unit on another.

const idOf = (faction: string, name: string) =>
  getFactionData('11e', faction)!.units.find((unit) => unit.name === name)!.id

/**
 * Resolves a unit without any roster, hence the empty list. `more` is spread last, so it can
 * replace every default. Names must match the data exactly: an unknown one makes `idOf` throw
 * instead of giving an empty side.
 */
const side = (faction: string, name: string, more: Partial<SideSetup> = {}) =>
  resolveSide({ ...blankSide(), factionId: faction, unitId: idOf(faction, name), ...more }, [], '11e')!.side

type Side = ReturnType<typeof side>

/**
 * Attacker first, defender second. The phase is shooting unless a test says otherwise, so tests of
 * melee rules have to pass 'fight'.
 */
const run = (attacker: Side, defender: Side, phase: ThreatPhase = 'shooting', how: ThreatSituation = {}) =>
  runThreat(attacker, defender, phase, how)
/**
 * Throws if nothing can attack, because `result` is null then. Tests that expect such a case look
 * at `result` themselves.
 */
const damage = (...attack: Parameters<typeof run>) => run(...attack).result!.expEffectiveDamage
/**
 * Leaves out switches that aren't `mathable`, so a list from here can be shorter than the toggles
 * of the run.
 */
const names = (toggles: readonly { name: string; mathable: boolean }[]) =>
  toggles.filter(({ mathable }) => mathable).map(({ name }) => name)

/**
 * Resolved while the module loads, like the other shared sides below. If one of these names is
 * missing from the data, no test in here runs at all.
 */
const termagants = side('tyranids', 'Termagants')
const boyz = side('orks', 'Boyz')

/** A unit with its leader. */
function led(
  faction: string,
  [squad, leader]: [string, string],
  setup: Partial<SideSetup>,
  more: Partial<RosterUnit> = {},
) {
  // `more` comes after `attachedToUid`, so a caller can pass `attachedToUid: undefined` to have
  // both units in the roster without joining them.
  const units = [
    entry('squad', { unitId: idOf(faction, squad), name: squad }),
    entry('leader', { unitId: idOf(faction, leader), name: leader, attachedToUid: 'squad', ...more }),
  ]
  // The detachments belong to the roster as well as to the side, so they are taken from the same
  // setup.
  const roster = list(units, { factionId: faction, detachmentNames: setup.detachmentNames ?? [] })
  // The side is looked up by the uid of the squad, and the leader comes in through its attachment.
  // `as const` keeps 'roster' a literal type, as it would widen to string in a variable.
  const from = { ...blankSide(), source: 'roster' as const, rosterId: roster.id, unitUid: 'squad' }
  return resolveSide({ ...from, ...setup }, [roster], '11e')!.side
}

const marines = side('space-marines', 'Intercessor Squad')
const rhino = side('space-marines', 'Rhino')

/** Each average is written as attacks × hits × wounds × failed saves × damage. */
test.each<[string, string, number, ...Parameters<typeof run>]>([
  [
    'wounds that are all critical still need their roll',
    'Gaping maw',
    1 * (5 / 6) * (1 / 3) * 4,
    side('tyranids', 'The Red Terror'),
    side('space-marines', 'Heavy Intercessor Squad'),
    'fight',
  ],
  [
    'a rule that sets the Save to 3+ replaces the printed Save',
    'Gauss flayer',
    10 * (1 / 3 / 2 + 1 / 6) * (1 / 3),
    side('necrons', 'Necron Warriors'),
    side('chaos-daemons', 'Bloodletters', {
      detachmentNames: ['Blood Legion'],
      activeStrats: ['Sheathed in Brass'],
    }),
  ],
  [
    'the Damage that an Enhancement gives its bearer doesn’t apply to the squad',
    'Chainsword',
    5 * 4 * (2 / 3) * (1 / 2) * (1 / 2),
    led(
      'blood-angels',
      ['Assault Intercessors with Jump Packs', 'Captain with Jump Pack'],
      { detachmentNames: ['Encarmine Speartip'], activeStrats: ['Shadow of Abomination (Enhancement)'] },
      { enhancementName: 'Shadow of Abomination', enhancementDetachment: 'Encarmine Speartip' },
    ),
    marines,
    'fight',
  ],
  [
    'a weapon with a rule of its own that counts is fired',
    'Animus speculum',
    3 * (5 / 6) * (1 / 2) * (2 / 3) * 2,
    side('imperial-agents', 'Culexus Assassin'),
    marines,
  ],
  [
    'a second weapon has its own targets',
    'Skatros transuranic arquebus',
    1 * (2 / 3) * (3 / 4) * (2 / 3) * 2,
    side('adeptus-mechanicus', 'Sydonian Skatros', {
      comp: { counts: {}, weapons: { 'Sydonian Skatros': { 'Skatros transuranic arquebus': 1 } } },
    }),
    rhino,
  ],
  [
    'a re-roll of 1s applies if the condition of a wider re-roll isn’t met',
    'Adrasite spear',
    3 * 2 * (5 / 6) * (7 / 9) * (2 / 3) * 3,
    side('adeptus-custodes', 'Custodian Guard Sodality with Adrasite Spears'),
    marines,
  ],
  [
    'Assault without being riled up',
    'Shoota',
    9 * 2 * (1 / 6 / 3 + 1 / 6) * (1 / 3),
    side('orks', 'Boyz', { detachmentNames: ['Shoota Boyz'] }),
    marines,
    'shooting',
    { advanced: true },
  ],
  [
    'an invulnerable save or Feel No Pain, not both',
    '➤ The Wailing Doom - strike',
    6 * (5 / 6) * (2 / 3) * 5.5 * (5 / 6),
    side('aeldari', 'Avatar of Khaine'),
    side('chaos-knights', 'War Dog Brigand', {
      detachmentNames: ['Infernal Lance'],
      activeStrats: ['5+ invulnerable save', 'Feel No Pain 6+'].map(
        (choice) => `Malefic Surge: Unnatural Fortitude, ${choice}`,
      ),
    }),
    'fight',
  ],
  [
    'Repentia re-roll hits and wounds',
    'Penitent eviscerator',
    4 * 2 * (3 / 4 + 1 / 4) * (8 / 9) * (2 / 3) * 2,
    side('adepta-sororitas', 'Repentia Squad'),
    marines,
    'fight',
  ],
  [
    "a Datasmith's protocol serves the robots",
    'Incendine combustor',
    2 * (3.5 + 2) * (2 / 3) * (1 / 2),
    led('adeptus-mechanicus', ['Kastelan Robots', 'Cybernetica Datasmith'], {
      activeStrats: ['Battle Protocols: Protector Protocol'],
    }),
    marines,
  ],
  [
    'only the better result of a Ritual counts',
    'Inferno boltgun',
    4 * 2 * (2 / 3) * (7 / 36) * (5 / 6),
    side('thousand-sons', 'Rubric Marines', {
      activeStrats: ['Twist Of Fate', 'Twist Of Fate With 12+'].map((name) => `Cabal of Sorcerers: ${name}`),
    }),
    side('space-marines', 'Land Raider'),
  ],
  [
    'ten models in the unit give its psyker 2 Strength',
    'Power Vomit (Weirdboy)',
    3 * (1 / 2) * (5 / 6) * 2,
    led('orks', ['Boyz', 'Weirdboy'], { detachmentNames: ['Wurrband'] }),
    side('space-marines', 'Land Speeder'),
  ],
  ...(
    [
      ['Sustained Hits against infantry', 2 * (5 / 6 + 1 / 6) * (1 / 2) * (1 / 2), marines],
      ['Lethal Hits against a vehicle', 2 * (2 / 3 / 3 + 1 / 6) * (1 / 2), rhino],
    ] as const
  ).map(([name, average, target]): [string, string, number, Side, Side] => [
    `a choice of both keywords gives ${name}`,
    'Storm bolter',
    average,
    side('space-marines', 'Caanok Var', {
      activeStrats: ['Cold and Calculating: Lethal Hits and Sustained Hits 1'],
    }),
    target,
  ]),
  [
    'one of two macro-scalpels strikes, twin-linked',
    'Macro-scalpel',
    5 * (2 / 3) * (8 / 9) * (2 / 3) * 2,
    side('drukhari', 'Talos'),
    marines,
    'fight',
  ],
  [
    'Bridgehead Strike re-rolls no hits',
    'Lasgun',
    9 * (1 / 2) * (1 / 3) * (1 / 3),
    side('astra-militarum', 'Cadian Shock Troops', { detachmentNames: ['Bridgehead Strike'] }),
    marines,
  ],
  [
    'a weapon without Blast has no extra attacks, and fires while engaged',
    '➤ Plasma decimator - standard',
    (3.5 + 3 + 1) * (1 / 2) * (2 / 3) * 2,
    side('imperial-knights', 'Knight Castellan', {
      detachmentNames: ['Dominus Foebreakers'],
      activeStrats: ['Foebreaker Firestorm'],
    }),
    boyz,
    'shooting',
    { engaged: true },
  ],
  [
    'flamers become Close-quarters weapons',
    'Pyreblaster',
    5 * (3 + 1) * (1 / 2) * (5 / 6),
    side('space-marines', 'Infernus Squad', {
      detachmentNames: ["Forgefather's Seekers"],
      activeStrats: ['Forged in Fire'],
    }),
    boyz,
    'shooting',
    { engaged: true },
  ],
  [
    'Hellfire Rounds leave Devastating Wounds weapons as they are',
    'Hellfire Extremis',
    3 * (1 / 6),
    side('deathwatch', 'Watch Captain Artemis', {
      detachmentNames: ['Black Spear Task Force'],
      activeStrats: ['Hellfire Rounds'],
    }),
    side('tyranids', 'Carnifexes'),
  ],
  [
    "a ka'tah for shooting does nothing in a fight",
    'Guardian spear',
    2 * 6 * (2 / 3) * (2 / 3) * (2 / 3) * 2,
    side('adeptus-custodes', 'Allarus Custodians', { activeStrats: ["Martial Ka'tah: Salvus"] }),
    side('space-marines', 'Intercessor Squad', { customFx: ['dhit-1'] }),
    'fight',
  ],
])('the average damage follows the rules: %s (%s)', (_, weapon, average, ...attack) => {
  // A row holds title, weapon, average and then the arguments of `run`, so a row without a phase
  // is a shooting attack. The weapon is found by its exact name, including a leading "➤". If it is
  // missing or nothing can attack, `shown` is undefined and the expectation below fails.
  const shown = run(...attack).result?.perWeapon.find(({ name }) => name === weapon)
  // The rows spell out their probabilities so that a wrong factor can be found. A wound on 3+ with
  // all failures re-rolled is 2/3 + 1/3 × 2/3 = 8/9, as for the Macro-scalpel. With only 1s
  // re-rolled it is 2/3 + 1/6 × 2/3 = 7/9, as for the Adrasite spear. Nine digits leave room for
  // floating-point noise only.
  expect(shown?.expRawDamage).toBeCloseTo(average, 9)
})

test('a rule that always re-rolls ones offers its wider re-roll as a switch', () => {
  const target = side('space-marines', 'Intercessor Squad')
  const immortals = side('necrons', 'Immortals')
  const { attackerToggles, assumptions } = run(immortals, target)
  // The test reads the name of the wider re-roll from the first switch offered, then passes that
  // same name back as the one to turn on.
  const [more] = names(attackerToggles)
  expect(more).toMatch(/^Implacable Eradication: /)
  expect(assumptions).toContain('Implacable Eradication (datasheet ability)')
  // Only the direction is compared. A wider re-roll covers the 1s and more, so it has to beat the
  // default, whatever the exact profile of the weapon.
  expect(damage(side('necrons', 'Immortals', { activeStrats: [more!] }), target)).toBeGreaterThan(
    damage(immortals, target),
  )
})

// `rerollOne` holds one entry for each single re-roll. The vehicle has two without a detachment,
// and the detachment brings two more. Merging equal entries would leave fewer than four.
test('single re-rolls from two rules add up, even if they are the same', () => {
  const rerolls = (...detachmentNames: string[]) =>
    run(side('space-marines', 'Land Raider', { detachmentNames }), rhino).math[0]!.input.rerollOne?.length
  expect([rerolls(), rerolls('Ironstorm Spearhead')]).toEqual([2, 4])
})

test('an Order affects only the weapons that it names, and only one Order is active at a time', () => {
  // An Order's switch is named after the rule and the Order together, so the prefix is needed both
  // to turn it on and to recognise it.
  const order = (name: string) => `Voice Of Command: ${name}`
  const cadians = (...orders: string[]) =>
    side('astra-militarum', 'Cadian Shock Troops', { activeStrats: orders.map(order) })
  const volley = 'First Rank, Fire! Second Rank, Fire!'
  // These two averages are recorded results, not products written out as in the table above. A
  // change to the data of either unit can move them without any fault in the rule.
  expect(damage(cadians(), termagants)).toBeCloseTo(1.666667, 6)
  expect(damage(cadians(volley), termagants)).toBeCloseTo(3.166603, 6)
  // Both Orders are asked for, and the one listed last stays active. The Silent King and
  // Intercessor tests below follow the same pattern with their own exclusive choices.
  const both = run(cadians(volley, 'Take Aim!'), termagants).attackerToggles
  expect(both.filter(({ active }) => active).map(({ name }) => name)).toEqual([order('Take Aim!')])
})

test('a rule’s condition on the target is checked automatically, without a switch', () => {
  const cadians = side('astra-militarum', 'Cadian Shock Troops', { detachmentNames: ['Combined Arms'] })
  // `every` returns a real boolean even where `lethal` is undefined, so the result can be compared
  // with false.
  const isLethal = (target: Side) => run(cadians, target).math.every(({ input }) => input.lethal)
  expect([isLethal(termagants), isLethal(side('tyranids', 'Carnifexes'))]).toEqual([true, false])
})

// Both runs have the stratagem switched on, and only the target differs, so the change in the
// modifier must come from the target's keywords.
test('a stratagem against MONSTER and VEHICLE units improves Wound rolls against a Gorkanaut, but not against Boyz', () => {
  const wounds = (target: Side) =>
    run(
      side('space-marines', 'Intercessor Squad', {
        detachmentNames: ['Ceramite Sentinels'],
        activeStrats: ['Priority Strike'],
      }),
      target,
    ).math.map(({ input }) => input.woundMod ?? 0)
  // Comparing sets checks all weapons at once: one weapon with another modifier would add a second
  // member, and a run without weapons would give an empty set, which isn't equal either.
  expect(new Set(wounds(boyz))).toEqual(new Set([0]))
  expect(new Set(wounds(side('orks', 'Gorkanaut')))).toEqual(new Set([1]))
})

// The Captain doesn't meet the whole condition and leaves the attacker with re-rolls of 1s. The
// Librarian meets it, which widens them to all failed Hit rolls.
test('a rule can ask for a target with two keywords at once', () => {
  const rerolls = (target: string) =>
    run(side('thousand-sons', 'Daemon Prince of Tzeentch with wings'), side('space-marines', target), 'fight')
      .math[0]!.input.rerollHit
  expect([rerolls('Captain'), rerolls('Librarian')]).toEqual(['ones', 'failed'])
})

// Having advanced makes the difference visible: a unit that gets nothing from the rule has no
// weapon left to fire, and `result` is null.
test('a detachment rule applies only to the units that its card names', () => {
  const fires = (unit: string) =>
    run(side('death-guard', unit, { detachmentNames: ['Contagion Engines'] }), boyz, 'shooting', {
      advanced: true,
    }).result !== null
  expect([fires('Helbrute'), fires('Plague Marines')]).toEqual([true, false])
})

// `tierIndex` picks the unit size, 0 being the smaller one here. The first half varies the
// attacker's size, the second the target's.
test('a rule that depends on the number of models counts those of the unit or of the target', () => {
  const swarm = (tierIndex: number) =>
    side('tyranids', 'Termagants', {
      tierIndex,
      detachmentNames: ['Unending Swarm'],
      activeStrats: ['Swarming Masses'],
    })
  // Both sizes have the stratagem switched on. The smaller unit keeps the normal critical hits,
  // shown as undefined, and only the bigger one scores them on 5+.
  expect([0, 1].map((size) => run(swarm(size), boyz).math[0]!.input.critHitOn)).toEqual([undefined, 5])
  const suits = side('tau-empire', 'Crisis Starscythe Battlesuits', {
    detachmentNames: ['Retaliation Cadre'],
    activeStrats: ["The Arro'kon Protocol"],
  })
  const targets = [rhino, boyz, side('orks', 'Boyz', { tierIndex: 1 })]
  // `sustained` is a distribution of extra hits, so its mean gives one number to compare: 0
  // against the vehicle, 1 against the smaller mob and 2 against the bigger one.
  expect(targets.map((target) => mean(run(suits, target).math[0]!.input.sustained ?? []))).toEqual([0, 1, 2])
})

test('a rule for two melee weapons applies only if the model’s wargear includes two', () => {
  // Gives one model exactly the weapons in `picks`, one of each. Without picks no `comp` is
  // passed, and the unit keeps its default wargear.
  const strikes = (faction: string, name: string, ...picks: string[]) => {
    const comp = {
      counts: { [name]: 1 },
      weapons: { [name]: Object.fromEntries(picks.map((pick) => [pick, 1])) },
    }
    const { math, attackerToggles } = run(side(faction, name, picks.length ? { comp } : {}), boyz, 'fight')
    // The wargear alone decides whether the rule applies, so no switch for an ability may be left
    // for the user to set.
    expect(attackerToggles.filter(({ ability }) => ability)).toEqual([])
    const { attacks, rerollWound } = math[0]!.input
    // Covers the first weapon of the run only. One of the two rules shows in the number of
    // attacks, the other in the re-roll, so both are returned each time.
    return [mean(attacks), rerollWound]
  }
  expect(strikes('chaos-space-marines', 'Helbrute', 'Power scourge', 'Multi-melta')).toEqual([8, undefined])
  expect(
    strikes(
      'chaos-space-marines',
      'Helbrute',
      'Power scourge',
      'Multi-melta: Helbrute fist and heavy flamer',
    ),
  ).toEqual([7, undefined])
  // The attacks are 6 with and without the shield, so the re-roll alone shows whether the rule
  // applied. The default wargear has it, and the shield takes it away.
  expect(strikes('space-wolves', 'Wulfen Dreadnought')).toEqual([6, 'failed'])
  expect(strikes('space-wolves', 'Wulfen Dreadnought', 'Blizzard Shield')).toEqual([6, undefined])
})

test('the switches for below Starting Strength and Below half exclude each other', () => {
  const on = run(side('tyranids', 'Carnifexes', { detachmentNames: ['Crusher Stampede'] }), boyz, 'fight')
  const tiers = on.attackerToggles.filter(({ name }) => name.startsWith('Enraged Behemoths'))
  expect(tiers).toHaveLength(2)
  expect(new Set(tiers.map(({ exclusiveKey }) => exclusiveKey)).size).toBe(1)
  // Two switches without a key would also make a set of size 1, so the key has to be checked for
  // existence too.
  expect(tiers[0]!.exclusiveKey).toBeDefined()
})

test('an army rule is only offered to units that have it', () => {
  // The phase is a parameter because a stance for melee must be missing from the shooting phase
  // even for a unit that has the army rule.
  const stances = (unit: string, phase: ThreatPhase) =>
    names(run(side('adeptus-custodes', unit), boyz, phase).attackerToggles).filter((name) =>
      name.startsWith("Martial Ka'tah"),
    )
  expect(stances('Allarus Custodians', 'fight')).toContain("Martial Ka'tah: Dacatarai")
  expect(stances('Allarus Custodians', 'shooting')).not.toContain("Martial Ka'tah: Dacatarai")
  // Checked in the fight, where the unit above is offered a stance, so the empty list can't be put
  // down to the phase.
  expect(stances('Witchseeker Squad', 'fight')).toEqual([])
})

// A single name in `activeStrats` has to change both the skill and the AP. If a rule were split
// into several switches, one of the two would be missing.
test('one switch applies all parts of a rule', () => {
  const activeStrats = ['Doctrina Imperatives: Conqueror Imperative']
  const [weapon] = run(side('adeptus-mechanicus', 'Skitarii Rangers', { activeStrats }), boyz, 'fight').math
  expect(weapon!.input).toMatchObject({ skillDelta: 1, ap: -1 })
  // An Afflicted unit has less Toughness, whatever the Plague.
  const plague = { activeStrats: ["Nurgle's Gift (Aura): Rattlejoint Ague"] }
  // The modifiers end up on the defender's side of the weapon's input although the attacker brings
  // them. Toughness and save are checked together, as the first comes with the army rule and the
  // second with the chosen Plague.
  const [struck] = run(side('death-guard', 'Plague Marines', plague), boyz, 'fight').math
  expect(struck!.defender).toMatchObject({ toughness: 4, saveMod: -1 })
})

test('a rule that lets a unit shoot after it Fell Back needs no switch, and is listed as an assumption', () => {
  const { result, assumptions } = run(side('emperors-children', 'Noise Marines'), termagants, 'shooting', {
    fellBack: true,
  })
  expect(result).not.toBeNull()
  // Joined into one text, because an entry can hold more than the rule's name, such as "(datasheet
  // ability)" after it.
  expect(assumptions.join()).toContain('Thrill Seekers')
})

test('a unit is only offered the Marks of Chaos that it can have', () => {
  // The detachment stays the same for both units, so a difference in the offered Marks comes from
  // the unit itself.
  const marks = (unit: string) => {
    const attacker = side('chaos-space-marines', unit, { detachmentNames: ['Pactbound Zealots'] })
    return names(run(attacker, boyz, 'fight').attackerToggles).filter((name) =>
      name.startsWith('Marks of Chaos'),
    )
  }
  expect(marks('Legionaries')).toContain('Marks of Chaos: Khorne')
  expect(marks('Sorcerer')).not.toContain('Marks of Chaos: Khorne')
  // Proves that the Sorcerer is offered Marks at all. Without this, the missing Khorne above could
  // simply mean that the rule wasn't found.
  expect(marks('Sorcerer')).toContain('Marks of Chaos: Slaanesh')
})

test('a character’s ability for leading a unit applies only while it leads one', () => {
  const unit = (uid: string, name: string) => entry(uid, { unitId: idOf('astra-militarum', name), name })
  // Looks at the leader, not at the squad. Both calls build the same roster with the same two
  // units, and only the attachment differs. The spread puts `attachedToUid` on the entry after it
  // was made.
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

// The aura is active although nothing was named in `activeStrats`. Passing its name then turns it
// off, the reverse of what a name does for a stratagem.
test('a model is in range of its own aura, until that is switched off', () => {
  const fought = (...activeStrats: string[]) =>
    run(side('space-marines', 'Roboute Guilliman', { activeStrats }), boyz, 'fight')
  const [aura] = fought().attackerToggles.filter(({ name }) => name.startsWith('Primarch of the XIII'))
  expect(aura).toMatchObject({ active: true })
  expect(fought().math[0]!.input.rerollWound).toBe('ones')
  // A save of 7+ can't be rolled on a D6, so the trail adds that there is none.
  expect(fought().trail[0]).toContain('| save 7+ (none) |')
  expect(fought(aura!.name).math[0]!.input.rerollWound ?? 'none').toBe('none')
  // The Dreadnought has an aura that only helps infantry, so the Dreadnought itself gets no switch for it.
  const dreadnought = run(side('grey-knights', 'Grey Knights Dreadnought'), boyz).attackerToggles
  expect(names(dreadnought).join()).not.toContain('Wisdom of the Ancients')
})

test('abilities that a unit has to choose from exclude each other, and each can be switched off', () => {
  // Collects the names of the active switches only, whatever else is offered. With no choice made,
  // that list is empty.
  const king = (...activeStrats: string[]) =>
    run(side('necrons', 'The Silent King', { activeStrats }), boyz, 'fight')
      .attackerToggles.filter(({ active }) => active)
      .map(({ name }) => name)
  const [stars, blades] = ['Stars', 'Blades'].map((of) => `Phaeron of the ${of} (Aura)`) as [string, string]
  // Both abilities are named, but only the last stays on. If they didn't exclude each other, the
  // second list would hold both.
  expect([king(), king(stars, blades)]).toEqual([[], [blades]])
  // The same choice seen from a unit nearby: the king is in the roster, but `attachedToUid:
  // undefined` keeps him from joining the squad. His abilities then carry his name as a prefix.
  const helped = led(
    'necrons',
    ['Lychguard', 'The Silent King'],
    { activeStrats: [stars, blades].map((name) => `The Silent King: ${name}`) },
    { attachedToUid: undefined },
  )
  const { rerollHit, strength } = run(helped, boyz, 'fight').math[0]!.input
  expect([rerollHit, strength]).toEqual([undefined, 9])
  // The Boyz attack here, so the modifier is read from the defender. Fulgrim's ability works from
  // the start with -1, and naming it switches it off.
  const hitMod = (...activeStrats: string[]) =>
    run(boyz, side('emperors-children', 'Fulgrim', { activeStrats })).math[0]!.defender.hitMod ?? 0
  expect([hitMod(), hitMod('Beguiling Form')]).toEqual([-1, 0])
})

test('a stratagem can give a bigger bonus to a unit with a leader', () => {
  const more = { detachmentNames: ['Awakened Dynasty'] }
  // Measures the stratagem by itself: the same unit is run without and with it, and the first
  // weapon's inputs are subtracted. Printed values cancel out, so the test doesn't depend on them.
  const change = (of: (setup: Partial<SideSetup>) => Side) => {
    const [before, after] = [[], ['Protocol of the Hungry Void']].map(
      (activeStrats) => run(of({ ...more, activeStrats }), boyz, 'fight').math[0]!.input,
    )
    return [after!.strength - before!.strength, after!.ap - before!.ap]
  }
  expect(change((setup) => side('necrons', 'Lychguard', setup))).toEqual([1, 0])
  // AP is stored as a negative number, so -1 is the better result. The Strength bonus is the same
  // with and without a leader, and only the AP needs one.
  expect(change((setup) => led('necrons', ['Lychguard', 'Overlord'], setup))).toEqual([1, -1])
})

test('within the Flow of Magic, +1 to Wound rolls replaces the re-roll of 1s', () => {
  const wound = (...activeStrats: string[]) => {
    const sorcerers = side('thousand-sons', 'Rubric Marines', {
      detachmentNames: ['Hexwarp Thrallband'],
      activeStrats,
    })
    // Picks the psychic weapon instead of the first one, as the rule is about that kind of weapon
    // and the order in `math` could put another in front.
    const { input } = run(sorcerers, boyz, 'fight').math.find(({ psychic }) => psychic)!
    return [input.rerollWound ?? 'none', input.woundMod ?? 0]
  }
  // The two results are checked as pairs, since the bonus has to come in place of the re-roll. If
  // both simply added up, the second pair would be 'ones' and 1.
  expect(wound()).toEqual(['ones', 0])
  expect(wound('Flow of Magic: the unit is wholly within the Flow of Magic')).toEqual(['none', 1])
})

test('a stratagem is offered in its own phase, and in the next one if its effect lasts that long', () => {
  // Returns the phases in which the switch appears, in the order tried. The unit is the defender
  // here, so `defenderToggles` is the list to search.
  const offered = (faction: string, unit: string, detachment: string, name: string) =>
    (['shooting', 'fight'] as const).filter((phase) =>
      names(
        run(boyz, side(faction, unit, { detachmentNames: [detachment] }), phase).defenderToggles,
      ).includes(name),
    )
  expect(offered('imperial-knights', 'Knight Gallant', 'Valourstrike Lance', 'Rotate Ion Shields')).toEqual([
    'shooting',
  ])
  expect(offered('chaos-knights', 'Knight Tyrant', 'Bastions of Tyranny', 'Intimidating Reminder')).toEqual([
    'shooting',
    'fight',
  ])
})

test('a stratagem’s conditional bonus has a switch of its own, for units that can meet the condition', () => {
  // The switches that a unit gets for the stratagem "Pirates' Due". Its conditional bonus isn't for Dire Avengers.
  const pirates = (unit: string) =>
    names(
      run(side('aeldari', unit, { detachmentNames: ['Corsair Coterie'] }), boyz, 'fight').attackerToggles,
    ).filter((name) => name.startsWith("Pirates' Due"))
  // One switch is for the stratagem itself. The second is for its condition, and only the
  // Voidscarred get it.
  expect([pirates('Dire Avengers').length, pirates('Corsair Voidscarred').length]).toEqual([1, 2])
})

test('a stratagem that names several keywords in a row helps units that have them all', () => {
  const jealous = (unit: string) =>
    run(
      side('emperors-children', unit, { detachmentNames: ["Slaanesh's Chosen"] }),
      boyz,
    ).attackerToggles.filter(({ name }) => name === 'Heightened Jealousy')
  // An empty list, not just an inactive switch: a unit that lacks one of the keywords isn't
  // offered the stratagem at all.
  expect(jealous('Tormentors')).toEqual([])
  // What can't be read from the unit's data is put in `assumes` and told to the user. Matching
  // against an array also checks its length, so there must be exactly one such switch.
  expect(jealous('Lord Exultant')).toMatchObject([{ assumes: ['it is not your Favoured Champions'] }])
})

test('a detachment rule for charges is on only after a charge', () => {
  const aberrants = side('genestealer-cults', 'Aberrants', { detachmentNames: ['Biosanctic Broodsurge'] })
  // A unit's attacks can be random, so the mean of the distribution is compared. The detachment is
  // the same in both runs and only `charged` changes, which leaves the bonus of 1.
  const attacks = (charged: boolean) =>
    mean(run(aberrants, boyz, 'fight', { charged }).math[0]!.input.attacks)
  expect(attacks(true) - attacks(false)).toBe(1)
})

test('tactics of two doctrines can be combined by a unit that always has both', () => {
  // The order matters: the unit that can't combine them keeps the last one, which is what
  // `slice(1)` stands for below.
  const activeStrats = ["Master of Wolves: Hunter's Eye", 'Master of Wolves: Ferocious Strike']
  const active = (unit: string) =>
    run(side('space-wolves', unit, { detachmentNames: ['Saga of the Great Wolf'], activeStrats }), boyz)
      .attackerToggles.filter((toggle) => toggle.active && toggle.name.startsWith('Master of Wolves'))
      .map(({ name }) => name)
  expect(active('Logan Grimnar')).toEqual(activeStrats)
  expect(active('Intercessor Squad')).toEqual(activeStrats.slice(1))
})

test('a doctrine that a character keeps active is on by itself, and can be switched off', () => {
  // Looks for one weapon profile by its name instead of asking whether the unit can fire, because
  // other weapons may be able to shoot after an Advance without the doctrine.
  const shots = (leader: string, ...activeStrats: string[]) =>
    run(led('space-marines', ['Intercessor Squad', leader], { activeStrats }), boyz, 'shooting', {
      advanced: true,
    }).math.some(({ input }) => input.name.includes('focused fire'))
  const doctrine = 'Combat Doctrines: Devastator Doctrine'
  // The same name works in opposite directions: it turns the doctrine off under Calgar, who keeps
  // it on, and turns it on under a Captain, who doesn't.
  expect([shots('Marneus Calgar'), shots('Marneus Calgar', doctrine)]).toEqual([true, false])
  expect([shots('Captain'), shots('Captain', doctrine)]).toEqual([false, true])
})

test('a rule’s separate re-rolls for Hit, Wound and Damage replace its single re-roll for any of them', () => {
  // Each number tells how many kinds of roll a re-roll may be used for. [3] is one re-roll for a
  // Hit, Wound or Damage roll, and [1, 1, 1] is one for each of them. Had the separate ones been
  // added instead, the 3 would still be in the list.
  const rerolls = (...activeStrats: string[]) =>
    run(
      side('space-marines', 'Redemptor Dreadnought', { detachmentNames: ["Medusa's Wrath"], activeStrats }),
      boyz,
    ).math[0]!.input.rerollOne!.map(({ rolls }) => rolls.length)
  expect(rerolls()).toEqual([3])
  expect(rerolls('Armoured Wrath: it is within 6" of Caanok Var or Iron Father Feirros')).toEqual([1, 1, 1])
})

test('an allied unit benefits from the rules that the list’s detachment has for it', () => {
  const ally = (
    alliedFactionId: string,
    name: string,
    from: Partial<Roster>,
    setup: Partial<SideSetup> = {},
  ) => {
    // The id comes from the unit's own faction, while the roster belongs to another one.
    // `alliedFactionId` links the two, and without it the unit would be sought in the faction of
    // the roster.
    const unit = entry('ally', { unitId: idOf(alliedFactionId, name), name, alliedFactionId })
    const roster = list([unit], from)
    const blank = { ...blankSide(), source: 'roster' as const, rosterId: roster.id, unitUid: 'ally' }
    return resolveSide({ ...blank, ...setup }, [roster], '11e')!.side
  }
  const cults = { factionId: 'genestealer-cults', detachmentNames: ['Final Day'] }
  const strength = (enhancementName?: string) =>
    run(ally('tyranids', 'Winged Hive Tyrant', cults, { enhancementName }), boyz, 'fight').math[0]!.input
      .strength
  // A difference, so the printed Strength doesn't matter. With no name given, `enhancementName` is
  // undefined and the unit has no Enhancement.
  expect(strength('Vanguard Tyrant') - strength()).toBe(1)

  const chapter = {
    factionId: 'space-marines',
    detachmentNames: ['Deathwatch Support', 'Gladius Task Force'],
  }
  const offered = (name: string) => names(run(ally('deathwatch', name, chapter), boyz).attackerToggles)
  const supported = ['Kraken Rounds', 'Mission Tactics: Furor Tactics']
  // The unit may be offered more than these two, so the test only asks that both are there. For
  // the other unit below, the filter makes sure that neither is.
  expect(offered('Decimus Kill Team')).toEqual(expect.arrayContaining(supported))
  expect(offered('Aggressor Squad').filter((name) => supported.includes(name))).toEqual([])

  // Asks `gatheredEffects` for the rules instead of running an attack, because an army rule may be
  // gathered without changing any number against a given target.
  const armyRules = (
    alliedFactionId: string,
    name: string,
    factionId: string,
    ...detachmentNames: string[]
  ) =>
    gatheredEffects(ally(alliedFactionId, name, { factionId, detachmentNames }).force)
      .filter(({ from }) => from === 'army')
      .map(({ fx }) => fx.ruleName)
  expect(armyRules('deathwatch', 'Decimus Kill Team', 'dark-angels', 'Deathwatch Support')).toContain(
    'Combat Doctrines',
  )
  // All five allies are joined into one list, so a single army rule that slips through fails the
  // test, and the output shows its name.
  expect([
    ...armyRules('imperial-knights', 'Armiger Warglaive', 'adepta-sororitas'),
    ...armyRules('chaos-knights', 'War Dog Karnivore', 'chaos-space-marines'),
    ...armyRules('chaos-space-marines', 'Cultist Mob', 'chaos-knights', 'Iconoclast Fiefdom'),
    ...armyRules('adeptus-mechanicus', 'Skitarii Rangers', 'imperial-knights', 'Questor Forgepact'),
    ...armyRules('astra-militarum', 'Cadian Shock Troops', 'genestealer-cults', 'Brood Brothers Auxilia'),
  ]).toEqual([])
})

test('what helps a legion’s own units does not help its daemons', () => {
  const unit = (name: string, more: Partial<RosterUnit> = {}) =>
    entry(name, { unitId: idOf('world-eaters', name), name, ...more })
  // The uids are the unit names, which lets the leader refer to "Bloodcrushers". The arrow
  // function in `map` is needed, since `unit` takes a second parameter and would otherwise get the
  // index.
  const units = [
    ...['Khorne Berzerkers', 'Bloodletters', 'Angron', 'Bloodcrushers'].map((name) => unit(name)),
    unit('Lord on Juggernaut', { attachedToUid: 'Bloodcrushers', enhancementName: 'Disciple of Khorne' }),
  ]
  const roster = list(units, { factionId: 'world-eaters', detachmentNames: ['Khorne Daemonkin'] })
  const help = ['Daemonic Fury', 'Angron: Driven by Ultimate Rage (Aura)']
  const helpFor = (unitUid: string) => {
    const setup = { ...blankSide(), source: 'roster' as const, rosterId: roster.id, unitUid }
    const offered = names(run(resolveSide(setup, [roster], '11e')!.side, boyz, 'fight').attackerToggles)
    return help.filter((name) => offered.includes(name))
  }
  // The Bloodcrushers are led by one of the legion's own characters with an Enhancement, and still
  // get neither kind of help: being joined by him doesn't make the daemons part of the legion.
  expect(['Khorne Berzerkers', 'Bloodletters', 'Bloodcrushers'].map(helpFor)).toEqual([help, [], []])
})

test('in the 10th edition, daemons allied to a legion benefit from its detachment rule', () => {
  const edition = '10e'
  // Called before anything is resolved for '10e'. `idOf` still looks in the 11th edition, so the
  // unit needs the same id in both.
  stubTenthEdition('world-eaters', 'chaos-daemons')
  const name = 'Bloodletters'
  const unit = entry('ally', { unitId: idOf('chaos-daemons', name), name, alliedFactionId: 'chaos-daemons' })
  const roster = list([unit], {
    edition,
    factionId: 'world-eaters',
    detachmentNames: ['Khorne Daemonkin'],
  })
  const setup = { ...blankSide(), source: 'roster' as const, rosterId: roster.id, unitUid: unit.uid }
  // The edition is given twice, in the roster and here, and the two have to agree. The target
  // stays the shared 11th edition mob, as only the attacker's switches are read.
  const { attackerToggles } = run(resolveSide(setup, [roster], edition)!.side, boyz, 'fight')
  expect(names(attackerToggles)).toContain('Blood Tithe: Daemonic Rage')
})

test('a stratagem for some models of a unit protects no others', () => {
  const unit = (uid: string, name: string) => entry(uid, { unitId: idOf('adepta-sororitas', name), name })
  const units = [
    unit('squad', 'Battle Sisters Squad'),
    { ...unit('leader', 'Ministorum Priest'), attachedToUid: 'squad' },
  ]
  const roster = list(units, { factionId: 'adepta-sororitas', detachmentNames: ['Penitent Host'] })
  const activeStrats = ['Purity of Suffering']
  const setup = {
    ...blankSide(),
    source: 'roster' as const,
    rosterId: roster.id,
    unitUid: 'squad',
    activeStrats,
  }
  const [weapon] = run(boyz, resolveSide(setup, [roster], '11e')!.side, 'fight').math
  // A missing Feel No Pain counts as 7, which no D6 can reach. The ten Sisters come first and have
  // none, and the Priest comes last with 4+. A bonus for the whole unit would show eleven times 4.
  expect(weapon!.defender.perModel!.map(({ fnp }) => fnp ?? 7)).toEqual([...Array(10).fill(7), 4])
})

test('a rule can make unmodified Hit rolls of 1 to 3 against a unit miss, whatever the attacker’s skill', () => {
  const more = { detachmentNames: ['Kult of Speed'], activeStrats: ['Speediest Freeks'] }
  // The limit is an effect of the defender, but it is read from the attacker's input, where the
  // Hit roll is made. The stratagem is switched on in both runs, yet sets a limit only in the
  // shooting phase.
  const misses = (phase: ThreatPhase) =>
    run(side('space-marines', 'Intercessor Squad'), side('orks', 'Warbikers', more), phase).math[0]!.input
      .missOnUnmodBelow
  expect([misses('shooting'), misses('fight')]).toEqual([3, undefined])
})

test('an ability that supports other units checks the keywords of a unit together with those of its leader', () => {
  // Returns the faction with the raw unit from the data, without resolving a side, since the scope
  // check only needs to look at keywords.
  const unit = (faction: string, name: string) => ({
    factionId: faction,
    unit: getFactionData('11e', faction)!.units.find((row) => row.name === name)!,
  })
  // "ORKS INFANTRY" is one phrase made of two keywords, and `excludeKeywords` is checked over all
  // units passed in. So Boyz alone are admitted, but a Warboss among them brings in Character and
  // shuts out the whole group.
  const scope = { phrases: ['ORKS INFANTRY'], excludeKeywords: ['Character'] }
  expect(supportScopeAdmits(scope, [unit('orks', 'Boyz')])).toBe(true)
  expect(supportScopeAdmits(scope, [unit('orks', 'Boyz'), unit('orks', 'Warboss')])).toBe(false)
  expect(supportScopeAdmits(scope, [unit('necrons', 'Immortals')])).toBe(false)
  // A phrase can also be a keyword shared by several factions, so it doesn't have to match the
  // faction's id. Without `excludeKeywords` nothing is shut out.
  expect(supportScopeAdmits({ phrases: ['Heretic Astartes'] }, [unit('death-guard', 'Plague Marines')])).toBe(
    true,
  )
})
