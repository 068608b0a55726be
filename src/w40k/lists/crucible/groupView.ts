/*
 * Builds the nested view of a group, with its options, counts and limits, and gathers the limits
 * that the current picks break. `crucibleGroupsOf` and `groupView` call each other to walk down
 * the tree, and both pass the same `faults` object along. Messages are appended to that object and
 * not returned, so the caller supplies it and reads it after the walk. `modelName` travels down
 * unchanged and only prefixes the messages.
 */
import { tg } from '@/i18n/content'
import { currentLanguage, joinWithColon, tr } from '@/i18n/tr'
import type { CrucibleNode } from '@/w40k/data/crucible'
import type { CrucibleCharacter } from './character'

interface CrucibleOption {
  node: CrucibleNode
  visible: boolean
  count: number
  max: number
}

/** A group of options as the player sees it. */
export interface CrucibleGroupView {
  node: CrucibleNode
  min: number
  max: number
  count: number
  options: CrucibleOption[]
  groups: CrucibleGroupView[]
}

export interface CrucibleFaults {
  errors: string[]
  /** The errors that a further choice would resolve. */
  unfinished: string[]
}

/** The data spells "Abilities" in several ways. */
const ABILITIES = /^Abil(?:ity|i?t?i?es)$/

/**
 * The singular is made with English suffix rules, so other languages keep the translated group
 * name. "Abilities" becomes "choose an ability" and "Relics" becomes "choose a relic".
 */
function chooseOne(name: string): string {
  if (currentLanguage() !== 'en') return tr('{name}: choose 1', { name: tg(name) })
  const lower = name.toLowerCase()
  // The lookbehind spares the word "chaos", which would otherwise lose its last letter.
  const one = lower.endsWith('ies') ? `${lower.slice(0, -3)}y` : lower.replace(/(?<!\bchao)s$/, '')
  return tr('choose {article} {one}', { article: /^[aeiou]/.test(one) ? 'an' : 'a', one })
}

function tooFew(name: string, min: number, modelName: string | undefined): string {
  const text = min === 1 ? chooseOne(name) : tr('{name}: choose at least {min}', { name: tg(name), min })
  return modelName || min !== 1 ? text : text.charAt(0).toUpperCase() + text.slice(1)
}

export function crucibleGroupsOf(
  character: CrucibleCharacter,
  node: CrucibleNode,
  faults: CrucibleFaults,
  modelName?: string,
): CrucibleGroupView[] {
  return node.children
    .filter((child) => child.kind === 'group' && !character.hidden(child))
    .map((group) => groupView(character, group, faults, modelName))
}

/** The group as shown. Adds its faults to `faults`, after those of the groups inside it. */
export function groupView(
  character: CrucibleCharacter,
  group: CrucibleNode,
  faults: CrucibleFaults,
  modelName?: string,
): CrucibleGroupView {
  const { min, max } = character.limitsOf(group)
  const options = group.children
    .filter((child) => child.kind === 'entry')
    .map((node) => {
      // An option without a finite limit is shown with a maximum of 1.
      const limit = character.limitsOf(node).max
      return {
        node,
        visible: !character.hidden(node),
        count: character.count(node),
        max: Number.isFinite(limit) ? limit : 1,
      }
    })
  const groups = crucibleGroupsOf(character, group, faults, modelName)
  const count = character.within(group).reduce((sum, entry) => sum + character.count(entry), 0)
  // The limits of an absent group are not checked, but its view is still returned.
  if (character.present(group)) {
    const name = ABILITIES.test(group.name) ? 'Abilities' : group.name
    const prefix = modelName ? joinWithColon(tg(modelName), '') : ''
    // A shortfall goes into both lists. An excess goes into `errors` alone, because choosing more
    // can't cure it.
    if (count < min) {
      const message = prefix + tooFew(name, min, modelName)
      faults.errors.push(message)
      faults.unfinished.push(message)
    }
    if (count > max) faults.errors.push(prefix + tr('{name}: at most {max}', { name: tg(name), max }))
  }
  return { node: group, min, max, count, options, groups }
}
