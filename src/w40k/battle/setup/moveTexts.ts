// Finds out from a rule's text whether units may move before the first turn, for example redeploy or make a Scouts
// move.

const FORMATIONS = /(?:^|[.!?:]\s|\n)\s*(?:during|at the start of|in) the declare battle formations step\b/i
const FORMATIONS_FOR_BATTLE = /\bdeclare battle formations step\b[^.]*\bfor the whole battle\b/i
const REDEPLOYS = /\bredeploy/i
const BOTH_DEPLOYED = /\b(?:after|once|when) both (?:players|armies)\b[^.]*\b(?:deployed|deploying)\b/i
const TURN_SETTLED = /\bfirst turn has been determined\b/i
/** Also matches a list of abilities: "has the Stealth, Infiltrators and Scouts 7" abilities". */
const GIVES_INFILTRATORS = /\b(?:gains?|has|have)\s+(?:the )?(?:[^.]*(?:,| and) )?infiltrators\b/i
const UNIT_HAS = String.raw`\b(?:(?:this|that|its) unit|models in (?:this|that|the equipped model's) unit) (?:gains?|has|have) (?:[^.]*(?:,| and) )?(?:the )?`
const UNIT_SCOUTS = new RegExp(String.raw`${UNIT_HAS}(Scouts \d+")`, 'i')
const UNIT_INFILTRATES = new RegExp(String.raw`${UNIT_HAS}(Infiltrators)\b`, 'i')
const LENDS_SCOUTS =
  /\b(?:in the resolve pre-battle abilities step|before any scouts moves), pick [^.]*\.[^.]*\bScouts \d/i
/**
 * Sentences that apply only while a model leads a unit: "While this model leads a unit, models in that unit have the
 * Scouts 6" ability."
 */
const LEADING = /\bwhile\b[^.]*\bleads\b[^.]*\./gi
const ONCE_PER_ARMY = [
  /\byour army (?:includes|contains) (?:this model|this unit|one or more)\b/i,
  /\bat least one (?:unit|model) with this ability is in your army\b/i,
]

export const actsInFormations = (text: string): boolean => FORMATIONS.test(text)

export function redeployTiming(text: string): 'before-first-turn' | 'after-first-turn' | undefined {
  if (!REDEPLOYS.test(text) || !BOTH_DEPLOYED.test(text)) return undefined
  return TURN_SETTLED.test(text) ? 'after-first-turn' : 'before-first-turn'
}

export const givesInfiltrators = (text: string): boolean => GIVES_INFILTRATORS.test(text)

/** The Scouts ability that a model's rule gives to its whole unit, such as `Scouts 6"`. */
export const unitScoutsAbility = (text: string): string | undefined => UNIT_SCOUTS.exec(text)?.[1]
export const unitInfiltratorsAbility = (text: string): string | undefined => UNIT_INFILTRATES.exec(text)?.[1]

/** Whether the rule lets the player pick other units that get Scouts, once it has been decided who goes first. */
export const lendsScouts = (text: string): boolean => LENDS_SCOUTS.test(text)

/** The text without the parts that apply only while the model leads a unit. */
export const withoutLeaderSentences = (text: string): string => text.replace(LEADING, '')

/** Whether the rule is resolved only once, however many units have it. */
export const resolvedOncePerArmy = (text: string): boolean => ONCE_PER_ARMY.some((form) => form.test(text))

export const isChoiceForWholeBattle = (text: string): boolean => FORMATIONS_FOR_BATTLE.test(text)
