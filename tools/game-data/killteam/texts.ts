/*
 * Parses line-based texts into rule records and joins them to the names on a team's datacards. The
 * current `# section` and the last rule read carry over from one line to the next, so the order of
 * the lines matters. Text in braces at the end of a rule or option becomes effects. An unknown
 * effect, tag or section throws, and the message gets the file and line number. `teamRulesFrom`
 * picks the texts that the datacards ask for, and `missingTexts` lists the names left without one.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type {
  KTEffect,
  KTMark,
  KTPool,
  KTRule,
  KTRuleOption,
  KTRuleTag,
  KTTeam,
  KTTeamRules,
} from '@/killteam/data/records'

const DIR = join(import.meta.dirname, 'texts')

const TAGS: ReadonlySet<string> = new Set<KTRuleTag>([
  'select',
  'setup',
  'tp-start',
  'initiative',
  'ready',
  'gambit',
  'firefight-start',
  'activation',
  'shoot',
  'fight',
  'attack',
  'action',
  'activation-end',
  'enemy',
  'defend',
  'counteract',
  'incapacitated',
  'firefight-end',
  'tp-end',
  'battle-end',
  'always',
])

/**
 * `crit` is also a flag: "crit" alone gives true, but "crit 1" gives the number 1. A plus sign is
 * accepted and lost, so "+1" and "1" read the same.
 */
const NUMERIC_FIELDS = new Set('atk hit dmg normal crit max apl move save dr min cover dcrit'.split(' '))
const TEXT_FIELDS = new Set(['match', 'not', 'has', 'if', 'wr', 'ignoreWr'])
/**
 * For example, "melee 4 3+ 3/4 Claws: Rending" gives the name "Claws" and the rules "Rending". The
 * name ends at the first colon, and the rules may be left out.
 */
const WEAPON = /^(melee|ranged) (\d+) ([2-6]\+) (\d+\/\d+) ([^:]+)(?:: (.+))?$/

/** Reads one effect, such as "melee; wr Rending" or "dr 1; min 3". */
export function readEffect(text: string): KTEffect {
  const fx: Record<string, unknown> = {}
  for (const part of text.split(';').map((each) => each.trim())) {
    // An empty part has the key "", which no branch accepts, so a stray semicolon throws. If a key
    // is repeated, the last value wins.
    const [key = '', ...rest] = part.split(' ')
    const value = rest.join(' ')
    const weapon = key === 'weapon' && WEAPON.exec(value)
    if (weapon) {
      const [, kind, atk, hit, dmg, name, wr = ''] = weapon
      fx.weapon = { name, melee: kind === 'melee', atk, hit, dmg, wr }
    } else if (!value && (key === 'melee' || key === 'ranged')) fx.on = key
    else if (!value && ['noInjury', 'counteract', 'first', 'crit'].includes(key)) fx[key] = true
    else if (key === 'counteract' && value === 'ready') fx.counteract = value
    else if (key === 'noInjury' && value === 'move') fx.noInjury = value
    else if (key === 'kept' && ['normal', 'crit'].includes(value)) fx.kept = value
    else if (key === 'reroll' && /^(attack|defence) (one|any|ceaseless|relentless|ones)$/.test(value)) {
      ;[fx.reroll, fx.how] = rest
    } else if (NUMERIC_FIELDS.has(key) && /^[+-]?\d+$/.test(value)) fx[key] = Number(value)
    else if (TEXT_FIELDS.has(key) && value) fx[key] = value
    else if ((key === 'only' || key === 'except') && value) fx[key] = value.split(', ')
    else throw new Error(`no effect: "${part}"`)
  }
  return fx as KTEffect
}

/** Separates a text from the effects at its end: "Hits. {melee; atk 1}". */
function withEffects(text: string): { line: string; fx?: KTEffect[] } {
  // The first group is lazy, so all blocks at the very end go to the second one, while braces in
  // the middle of the text stay in it. The pattern matches any string, hence the `!`. "Hits.
  // {melee; atk 1}" gives the line "Hits." and one effect, `{ on: 'melee', atk: 1 }`.
  const found = /^(.*?)((?:\s*\{[^}]*\})*)\s*$/s.exec(text)!
  const fx = [...found[2]!.matchAll(/\{([^}]*)\}/g)].map(([, each]) => readEffect(each!))
  return { line: found[1]!.trim(), ...(fx.length && { fx }) }
}

/**
 * Reads "key => name | moments | text". Without "=>", the key is also the name. The text may
 * itself contain " | ", since the remaining parts are joined again.
 */
function readRule(text: string): { key: string; rule: KTRule } {
  const [names = '', tags = '', ...rest] = text.split(' | ')
  const [key = '', name = key] = names.split(' => ').map((each) => each.trim())
  const rule: KTRule = { name, when: [], ...withEffects(rest.join(' | ')) }
  for (const tag of tags.split(' ').filter(Boolean)) {
    // Tags are split at spaces, so a value writes its spaces as underscores: "free=Fall_Back" adds
    // "Fall Back". `free` can be repeated and collects its values.
    const [word = '', value] = tag.split('=')
    if (TAGS.has(tag)) rule.when.push(tag as KTRuleTag)
    else if (tag === 'tp' || tag === 'battle') rule.limit = tag
    else if (/^\dAP$/.test(tag)) rule.ap = Number(tag[0])
    else if (tag === 'out') rule.killOp = 'out'
    else if (tag === 'lasts') rule.lasts = true
    else if (tag === 'later') rule.later = true
    else if (tag === 'swaps') rule.swaps = true
    else if (tag === 'gear') rule.gear = true
    else if (tag === 'card') rule.cardWeapons = true
    else if (tag === 'team') rule.forTeam = true
    else if (word === 'anew') rule.anew = value ? Number(value) : true
    else if (value && (word === 'picks' || word === 'dearer' || word === 'below')) rule[word] = Number(value)
    else if (value && word === 'free') rule.free = [...(rule.free ?? []), value.replaceAll('_', ' ')]
    else if (value && (word === 'out' || word === 'twice')) {
      // A category goes into the same field for both words, so a rule can hold only one. A plain
      // "out" is handled above and sets no category.
      Object.assign(rule, word === 'out' ? { killOp: 'out' } : { twice: true })
      rule.killOpCat = value.replaceAll('_', ' ')
    } else throw new Error(`no moment "${tag}": ${[...TAGS].join(', ')}`)
  }
  // Only the words in `TAGS` count as moments. A rule with nothing but a limit, a cost or a flag
  // is refused.
  if (!rule.when.length || !rule.line) throw new Error('a rule needs "name | moments | text"')
  return { key, rule }
}

/**
 * Reads a line such as "Name | levels: Low, High | start: Low | down", in which the parts after
 * the name can come in any order.
 */
function readMark(text: string): KTMark {
  const [name = '', ...parts] = text.split(' | ')
  const mark: KTMark = { name }
  for (const part of parts) {
    const [word, value = ''] = part.split(': ')
    if (word === 'levels') mark.levels = value.split(', ')
    else if (word === 'start') mark.start = value
    else if (word === 'down') mark.killOp = 'down'
    else throw new Error(`no part of a mark: "${part}"`)
  }
  return mark
}

function readPool(text: string): KTPool {
  const [name = '', start] = text.split(' | start: ')
  // Without " | start: " the pool gets no `start` at all, which differs from a start of 0.
  return start ? { name, start: Number(start) } : { name }
}

type Lists = 'rules' | 'strategy' | 'firefight' | 'equipment'

export interface TeamTexts extends Pick<KTTeamRules, Lists | 'archetypes' | 'pools' | 'marks' | 'forms'> {
  abilities: Map<string, KTRule>
  actions: Map<string, KTRule>
}

/** Reads a file of texts. Their format is explained in README.md. */
export function readTeamTexts(text: string, file = 'text'): TeamTexts {
  const out: TeamTexts = {
    archetypes: [],
    rules: [],
    strategy: [],
    firefight: [],
    equipment: [],
    abilities: new Map(),
    actions: new Map(),
  }
  let section = ''
  // The rule that a following "- " or "+ " line extends, so such a line must come after a rule.
  let last: KTRule | undefined
  const option = (line: string): KTRuleOption => {
    const [, name = '', rest = ''] = /^- ([^:]+): (.*)$/s.exec(line) ?? []
    if (!name) throw new Error('an option needs "- name: text"')
    return { name, ...withEffects(rest) }
  }
  // The checks on how a line begins come before those on the section, so headings, options and "+
  // " lines work the same in every section.
  function read(line: string): void {
    if (line.startsWith('archetypes:')) out.archetypes = line.slice(11).trim().split(/,?\s+/).filter(Boolean)
    else if (line.startsWith('# ')) section = line.slice(2).trim()
    else if (line.startsWith('- ')) last!.options = [...(last!.options ?? []), option(line)]
    else if (line.startsWith('+ ')) last!.more = line.slice(2)
    else if (section === 'pools') out.pools = [...(out.pools ?? []), readPool(line)]
    else if (section === 'forms') out.forms = line.split(', ')
    else if (section === 'marks') out.marks = [...(out.marks ?? []), readMark(line)]
    else {
      const { key, rule } = readRule(line)
      last = rule
      if (section === 'abilities' || section === 'actions') {
        // One line can serve several names. "A; B | always | text" stores a copy for each, named
        // "A" and "B", whereas "A; B => C | always | text" stores one shared record named "C"
        // under both.
        for (const each of key.split('; ')) {
          if (out[section].has(each)) throw new Error(`"${each}" stands there twice`)
          out[section].set(each, key === rule.name ? { ...rule, name: each } : rule)
        }
        // The map may hold a copy instead of `rule`, so the lines below must extend the stored
        // record. A duplicate has thrown by now, so the last value in the map is the one just
        // added.
        last = [...out[section].values()].at(-1)
      } else if (['rules', 'strategy', 'firefight', 'equipment'].includes(section)) {
        out[section as Lists].push(rule)
      } else throw new Error(`no section "${section}"`)
    }
  }
  for (const [at, line] of text.split('\n').entries()) {
    try {
      if (line.trim()) read(line.trim())
    } catch (error) {
      // `at` counts from 0, but editors count lines from 1.
      throw new Error(`${file}:${at + 1}: ${(error as Error).message}`)
    }
  }
  return out
}

export function textsOf(team: string): TeamTexts | undefined {
  const file = join(DIR, `${team}.txt`)
  return existsSync(file) ? readTeamTexts(readFileSync(file, 'utf8'), `${team}.txt`) : undefined
}

/** A team's rules. Abilities and actions without a text in `own` get the one in `shared`. */
export function teamRulesFrom(team: KTTeam, own: TeamTexts, shared: TeamTexts): KTTeamRules {
  const printed = {
    abilities: new Set(team.operatives.flatMap(({ abilities = [] }) => abilities)),
    actions: new Set(team.operatives.flatMap(({ actions = [] }) => actions.map(({ name }) => name))),
  }
  const taken = (kind: 'abilities' | 'actions') =>
    Object.fromEntries(
      [...printed[kind]].flatMap((name) => {
        // The team's own text wins over the shared one. A name with neither is left out here and
        // turns up in `missingTexts`.
        const rule = own[kind].get(name) ?? shared[kind].get(name)
        return rule ? [[name, rule]] : []
      }),
    )
  // A text that no operative uses points to a misspelt or outdated name. Only the team's own texts
  // are checked, because the shared ones needn't all occur in one team.
  const needless = (['abilities', 'actions'] as const).flatMap((kind) =>
    [...own[kind].keys()].filter((name) => !printed[kind].has(name)),
  )
  if (needless.length) throw new Error(`${team.id}: no datacard has ${needless.join(', ')}`)
  return { ...own, abilities: taken('abilities'), actions: taken('actions') }
}

/** Names on a team's datacards and sheet that have no text. */
export function missingTexts(team: KTTeam, rules: KTTeamRules | undefined): string[] {
  const names = (list: readonly { name: string }[] = []) => new Set(list.map(({ name }) => name))
  const ops = team.operatives
  const abilities = [...new Set(ops.flatMap((op) => op.abilities ?? []))]
  const actions = [...new Set(ops.flatMap((op) => (op.actions ?? []).map(({ name }) => name)))]
  // Without any rules, every ability, action and piece of equipment is listed after "team itself".
  return [
    ...(rules ? [] : ['team itself']),
    ...abilities
      .filter((name) => !Object.hasOwn(rules?.abilities ?? {}, name))
      .map((name) => `ability ${name}`),
    ...actions.filter((name) => !Object.hasOwn(rules?.actions ?? {}, name)).map((name) => `action ${name}`),
    ...team.equipment.filter((name) => !names(rules?.equipment).has(name)).map((name) => `equipment ${name}`),
  ]
}
