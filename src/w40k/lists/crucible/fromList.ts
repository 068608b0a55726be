import { lowerKey } from '@/basics/names'
import type { CrucibleArchetype, CrucibleNode } from '@/w40k/data/crucible'
import { CRUCIBLE_MARK, encodeCrucibleId, MAX_PICK_COUNT } from '../formats/crucibleIds'
import type { PickMap } from '../records'
import { CrucibleCharacter, type CrucibleContext } from './character'
import { evaluate } from './evaluate'

export interface CrucibleLine {
  name: string
  count?: number
  /** Of the text, from which several of these can come. */
  line?: number
}

interface NotedLine {
  option: string
  model?: CrucibleNode
  count: number
  /** How often one line of the text says it: a spear is picked once to throw and once to stab. */
  said: number
  line?: number
}

const COUNTED = /^(\d+)\s*[x×]\s*(.*)$/i
const MARK = lowerKey(CRUCIBLE_MARK)

export const tellsArchetype = ({ name }: CrucibleLine): boolean => lowerKey(name).startsWith(MARK)

/** What lists say once for each model and once more for the unit is noted once. */
function notedLines(character: CrucibleCharacter, lines: readonly CrucibleLine[]): NotedLine[] {
  const models = character.unitModels()
  const modelOf = ({ name }: CrucibleLine) =>
    models.find((model) => lowerKey(name).startsWith(`${lowerKey(model.name)}:`))
  const perModel = lines.some(modelOf)
  const ofCharacter = new Set(
    optionsOf(character)
      .filter((option) => !character.modelFor(option))
      .map((option) => lowerKey(option.name)),
  )
  const noted = new Map<string, NotedLine>()
  for (const line of lines) {
    const model = modelOf(line)
    const text = line.name.trim().slice(model ? model.name.length + 1 : 0)
    const [, times = '1', name = text] = COUNTED.exec(text.trim()) ?? []
    const option = lowerKey(name)
    if (!model && perModel && !ofCharacter.has(option)) continue
    const key = `${model?.key ?? ''}|${option}`
    const count = Math.min(MAX_PICK_COUNT, Number(times) * (line.count ?? 1))
    const before = noted.get(key)
    noted.set(key, {
      option,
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

/** What is still to be chosen may stand in a later line. */
function faultsOf(character: CrucibleCharacter): { wrong: number; unfinished: number } {
  const { errors, unfinished } = evaluate(character)
  return {
    wrong: errors.filter((message) => !unfinished.includes(message)).length,
    unfinished: unfinished.length,
  }
}

/** Finds the build of which a shared list tells only the names. */
export function crucibleFromList(
  archetypes: readonly CrucibleArchetype[],
  unitName: string,
  lines: readonly CrucibleLine[],
  context: CrucibleContext = {},
): string | null {
  const markLine = lines.find(tellsArchetype)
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
  const optionLines = lines.filter((line) => line !== markLine)
  for (const { option, model, count, said } of notedLines(empty, optionLines)) {
    const candidates = options.filter(
      (node) => lowerKey(node.name) === option && (!model || empty.modelFor(node) === model),
    )
    for (let time = 0; time < Math.min(said, candidates.length); time++) {
      const now = withPick('', 0)
      const before = faultsOf(now)
      // What comes with another option is not listed.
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
  const name = unitName === archetype.name ? '' : unitName
  return encodeCrucibleId({ archetype: archetype.key, picks: Object.fromEntries(kept), name })
}
