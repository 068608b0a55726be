import { lowerKey } from '@/basics/names'
import type { CrucibleArchetype, CrucibleNode } from '@/w40k/data/crucible'
import { CRUCIBLE_MARK, encodeCrucibleId, MAX_PICK_COUNT } from '../formats/crucibleIds'
import type { PickMap } from '../records'
import { CrucibleCharacter, type CrucibleContext } from './character'
import { evaluate } from './evaluate'

export interface CrucibleLine {
  name: string
  count?: number
  /** Line number in the text. Several options can share a line. */
  line?: number
}

interface NotedLine {
  option: string
  /** The key of the group's name, if the line says which group the option is in. */
  group?: string
  model?: CrucibleNode
  count: number
  /**
   * How often one line of the text names the option. Two options can have the same name: a spear to throw and one to
   * stab.
   */
  said: number
  line?: number
}

const COUNTED = /^(\d+)\s*[x×]\s*(.*)$/i
const MARK = lowerKey(CRUCIBLE_MARK)

export const isArchetypeLine = ({ name }: CrucibleLine): boolean => lowerKey(name).startsWith(MARK)

const modelOf = (character: CrucibleCharacter, { name }: CrucibleLine): CrucibleNode | undefined =>
  character.unitModels().find((model) => lowerKey(name).startsWith(`${lowerKey(model.name)}:`))

function readLine(character: CrucibleCharacter, line: CrucibleLine) {
  const model = modelOf(character, line)
  const text = line.name.trim().slice(model ? model.name.length + 1 : 0)
  const [, told = '', rest = ''] = /^([^:]+):\s+(.+)$/.exec(text.trim()) ?? []
  const group = character.order.some(
    (node) => node.kind === 'group' && lowerKey(node.name) === lowerKey(told),
  )
    ? lowerKey(told)
    : undefined
  const bare = group === undefined ? text.trim() : rest
  const [, times = '1', name = bare] = COUNTED.exec(bare) ?? []
  const count = Math.min(MAX_PICK_COUNT, Number(times) * (line.count ?? 1))
  return { option: lowerKey(name), group, model, count }
}

const isCalled = (
  character: CrucibleCharacter,
  node: CrucibleNode,
  { option, group }: NamedOption,
): boolean =>
  lowerKey(node.name) === option &&
  (group === undefined || lowerKey(character.groupName(node) ?? '') === group)

type NamedOption = Pick<NotedLine, 'option' | 'group'>

/** Merges duplicates: some lists name an option once for each model and once more for the unit. */
function notedLines(character: CrucibleCharacter, lines: readonly CrucibleLine[]): NotedLine[] {
  const perModel = lines.some((line) => modelOf(character, line))
  const ofCharacter = new Set(
    optionsOf(character)
      .filter((option) => !character.modelFor(option))
      .map((option) => lowerKey(option.name)),
  )
  const noted = new Map<string, NotedLine>()
  for (const line of lines) {
    const { option, group, model, count } = readLine(character, line)
    if (!model && perModel && !ofCharacter.has(option)) continue
    const key = `${model?.key ?? ''}|${group ?? ''}|${option}`
    const before = noted.get(key)
    noted.set(key, {
      option,
      group,
      model,
      count: Math.max(count, before?.count ?? 0),
      said: before ? before.said + (before.line === line.line ? 1 : 0) : 1,
      line: before ? before.line : line.line,
    })
  }
  return [...noted.values()]
}

const optionsOf = (character: CrucibleCharacter): CrucibleNode[] =>
  character.order.filter(
    (node) => node.kind === 'entry' && node !== character.root && !character.isUnitModel(node),
  )

/** Counts unfinished choices separately, because a later line may complete them. */
function faultsOf(character: CrucibleCharacter): { wrong: number; unfinished: number } {
  const { errors, unfinished } = evaluate(character)
  return {
    wrong: errors.filter((message) => !unfinished.includes(message)).length,
    unfinished: unfinished.length,
  }
}

/** Rejoins option names that contain a comma, because lists are split at commas. */
function wholeNames(lines: readonly CrucibleLine[], options: readonly CrucibleNode[]): CrucibleLine[] {
  const names = options.map(({ name }) => lowerKey(name)).filter((name) => name.includes(','))
  const whole: CrucibleLine[] = []
  for (const line of lines) {
    const before = whole.at(-1)
    const joined = before && `${before.name.trim()}, ${line.name.trim()}`
    const sameLine = line.line !== undefined && before?.line === line.line
    if (joined && sameLine && names.some((name) => lowerKey(joined).endsWith(name))) {
      whole[whole.length - 1] = { ...before, name: joined }
    } else whole.push(line)
  }
  return whole
}

/**
 * The most builds to try for one character. Each name that two options share doubles their number, so this is enough
 * for six such names.
 */
const MOST_TRIALS = 64

/**
 * Reads the picks from a list exported by this app. They are in the order of the option tree, which tells options with
 * the same name apart, such as a spear to throw and a spear to stab. Undefined if the names in this order fit no legal
 * build.
 */
function picksInOrder(
  empty: CrucibleCharacter,
  lines: readonly CrucibleLine[],
  context: CrucibleContext,
): PickMap | undefined {
  const { root, order } = empty
  const placesOf = (line: CrucibleLine) => {
    const { model, count, ...called } = readLine(empty, line)
    return order.flatMap((node, place) => {
      const owner = empty.isUnitModel(node) ? undefined : empty.modelFor(node)
      const meant = node.kind === 'entry' && node !== root && owner === model && isCalled(empty, node, called)
      return meant ? [{ place, key: node.key, count }] : []
    })
  }
  const wanted = lines.map(placesOf)
  if (wanted.some((places) => !places.length)) return undefined
  let trials = 0
  const search = (at: number, after: number, picked: [string, number][]): PickMap | undefined => {
    const places = wanted[at]
    if (!places) {
      trials++
      const picks = Object.fromEntries(picked)
      return evaluate(new CrucibleCharacter(root, picks, context)).errors.length ? undefined : picks
    }
    for (const { place, key, count } of places) {
      if (place <= after || trials >= MOST_TRIALS) continue
      const found = search(at + 1, place, [...picked, [key, count]])
      if (found) return found
    }
    return undefined
  }
  return search(0, 0, [])
}

/** Rebuilds a Crucible character from the option names in a list, and returns its unit id. */
export function crucibleFromList(
  archetypes: readonly CrucibleArchetype[],
  unitName: string,
  lines: readonly CrucibleLine[],
  context: CrucibleContext = {},
): string | null {
  const markLine = lines.find(isArchetypeLine)
  const wanted = lowerKey(markLine?.name.trim().slice(CRUCIBLE_MARK.length) ?? '')
  const archetype = archetypes.find(({ name }) => lowerKey(name) === wanted)
  if (!markLine || !archetype) return null

  const picks = new Map<string, number>()
  const withPick = (key: string, count: number): CrucibleCharacter => {
    const trial: PickMap = Object.fromEntries(new Map(picks).set(key, count))
    return new CrucibleCharacter(archetype, trial, context)
  }
  const empty = new CrucibleCharacter(archetype, {}, context)
  const options = optionsOf(empty)
  const optionLines = wholeNames(
    lines.filter((line) => line !== markLine),
    options,
  )
  const name = unitName === archetype.name ? '' : unitName
  // Only lists exported by this app name all options in the line of the archetype.
  const ownList = optionLines.every(({ line }) => line !== undefined && line === markLine.line)
  const told = ownList && picksInOrder(empty, optionLines, context)
  if (told) return encodeCrucibleId({ archetype: archetype.key, picks: told, name })

  for (const { model, count, said, ...called } of notedLines(empty, optionLines)) {
    const candidates = options.filter(
      (node) => isCalled(empty, node, called) && (!model || empty.modelFor(node) === model),
    )
    for (let time = 0; time < Math.min(said, candidates.length); time++) {
      const now = withPick('', 0)
      const before = faultsOf(now)
      // Skip options that already come with another one: lists don't name those.
      const open = candidates.filter((node) => !now.count(node) && !picks.has(node.key))
      const fitting = open.filter((node) => !withPick(node.key, count).hidden(node))
      const sound = fitting
        .map((node) => ({ node, after: faultsOf(withPick(node.key, count)) }))
        .filter(({ after }) => after.wrong <= before.wrong)
      const finishing = sound.find(({ after }) => after.unfinished < before.unfinished)
      const choice =
        (finishing ?? sound[0])?.node ?? fitting[0] ?? open[0] ?? (time ? undefined : candidates[0])
      if (choice) picks.set(choice.key, Math.min(MAX_PICK_COUNT, (picks.get(choice.key) ?? 0) + count))
    }
  }

  const kept = [...picks].filter(([key]) => {
    const node = empty.node(key)
    const parent = node && empty.selParent(node)
    const comesAlong = node?.constraints.some(
      ({ type, scope, value }) => type === 'min' && scope === 'parent' && value > 0,
    )
    return !(comesAlong && parent && picks.has(parent.key))
  })
  return encodeCrucibleId({ archetype: archetype.key, picks: Object.fromEntries(kept), name })
}
