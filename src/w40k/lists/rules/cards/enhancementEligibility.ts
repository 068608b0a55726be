/*
 * Works out once per unit which keywords, weapons and bans apply to it, and returns three tests
 * that share these values. `mayBear` is for Enhancements and uses `fitsUnit` for cards that go on
 * units; `mayUpgrade` is for Upgrades. The tests are closures without `this`, so callers can pass
 * them directly to `find` or `filter`.
 */
import type { Enhancement } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import { memoByUnit } from '../../memoByUnit'
import { rosterDetachments } from '../roles'
import { unitStatusInList } from '../unitStatusInList'
import { conferredKeywords, keywordPhrasesOfFaction } from '../warlord'
import { carriedWeapons, eligibilityContext } from './eligibilityContext'
import { cardClauses } from './restrictionClauses'
import { clausesReachWhole, contingentEnhancementOfferable, enhancementOfferableTo } from './restrictions'

/** Tells which Enhancements and Upgrades the unit may have, by the wording of the cards. */
export const enhancementEligibility = memoByUnit((roster, unit) => {
  const standing = unitStatusInList(roster, unit)
  const { data, isEpicHero, isSummoned, isCharacter, characterUpgradeOn, detachmentAlly, bans } = standing
  const army = eligibilityContext(roster)
  const { alliedFactionId: ally } = unit
  // An allied unit gets its conferred keywords by the phrases of its own faction, not those of the
  // army.
  const allyPhrases = ally ? keywordPhrasesOfFaction(rosterEdition(roster), ally) : undefined
  const conferred = conferredKeywords(
    rosterDetachments(roster),
    data,
    allyPhrases ?? army.phrases,
    army.warlord,
  )
  const armyKw = [...army.phrases, ...conferred, ...(characterUpgradeOn ? ['Character'] : [])]
  const carried = carriedWeapons(data, unit)

  const reach = {
    extra: armyKw,
    resolvers: army.datasheets,
    resolverPhrases: army.phrases,
    carried,
  }
  const fitsUnit = ({ onUnit, restrictedTo = [] }: Enhancement) =>
    Boolean(onUnit) && clausesReachWhole(data, restrictedTo, reach)

  const mayBear = (card: Enhancement): boolean => {
    const { onUnit } = card
    // A card for units must fit the unit, Character or not; other cards need a Character.
    if (onUnit ? !fitsUnit(card) : !isCharacter) return false
    if (isEpicHero && onUnit && !bans.enhancements && !isSummoned && !ally) return true
    // Under a ban, `requireClause` leaves only cards with a restriction, and nothing conferred
    // helps to meet it.
    if (bans.enhancements) {
      const context = { isEpicHero: true, conferred: [], requireClause: true }
      return contingentEnhancementOfferable(data, card, context)
    }
    // Summoned units and detachment allies also need a card with a restriction; other allies may
    // take one without.
    if (isSummoned || ally) {
      const context = {
        isEpicHero,
        conferred: [...conferred, ...(allyPhrases ?? [])],
        requireClause: isSummoned || detachmentAlly,
        carried,
        carriers: army.resolvers,
        carrierKeywords: army.phrases,
      }
      return contingentEnhancementOfferable(data, card, context)
    }
    const { phrases: armyPhrases, resolvers, epicHeroes } = army
    const context = { isEpicHero, armyKw, armyPhrases, resolvers, epicHeroes, carried }
    return enhancementOfferableTo(data, card, context)
  }

  /** An Upgrade without restrictions is for units that aren't Characters. */
  const mayUpgrade = (card: Enhancement): boolean => {
    const clauses = cardClauses(card)
    // Without a datasheet no Upgrade is allowed, even an unrestricted one.
    if (!data) return false
    return clauses.length
      ? clausesReachWhole(data, clauses, { extra: armyKw, resolvers: army.datasheets })
      : !standing.isBaseCharacter
  }
  return { fitsUnit, mayBear, mayUpgrade }
})
