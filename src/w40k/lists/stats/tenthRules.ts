import { lettersOf } from '@/basics/names'
import { remember } from '@/basics/remember'
import type { Faction } from '@/w40k/data/records'
import { getFactionData } from '@/w40k/data/registry'

const sameRuleName = (a: string, b: string): boolean => lettersOf(a) === lettersOf(b)

/** Rules as the 10th edition words them, where the 11th no longer prints them: faction | detachment | rule. */
const TENTH_ONLY_WORDS: ReadonlyMap<string, string> = new Map([
  [
    'adeptus-custodes|Solar Spearhead|Moritoi Ancients',
    'Friendly WALKER units have +2" Move and +1 to Advance and Charge rolls.',
  ],
])

function ruleWords(faction: Faction, detachment: string | undefined, name: string): string | undefined {
  const rules = detachment
    ? faction.detachments?.find((row) => row.name === detachment)?.rules
    : faction.armyRules
  const rule = rules?.find((row) => sameRuleName(row.name, name))
  return rule && (rule.description ?? '').replace(/\s+/g, ' ').trim()
}

const tenthAnswers = remember((_: Faction) => new Map<string, boolean>())

/** Whether a change that was written down for the 11th edition holds in a 10th-edition list too. */
export function tenthPrintsAlike(factionId: string, detachment: string | undefined, rule: string): boolean {
  const [tenth, eleventh] = [getFactionData('10e', factionId), getFactionData('11e', factionId)]
  if (!tenth || !eleventh) return false
  const answers = tenthAnswers(tenth)
  const key = `${detachment ?? ''}|${rule}`
  let alike = answers.get(key)
  if (alike === undefined) {
    const words = ruleWords(tenth, detachment, rule)
    const now = ruleWords(eleventh, detachment, rule) ?? TENTH_ONLY_WORDS.get(`${factionId}|${key}`)
    alike = Boolean(words) && words === now
    answers.set(key, alike)
  }
  return alike
}
