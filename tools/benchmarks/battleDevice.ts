/*
 * Prepares a large battle as a device stores it, along with small helpers to find things on the
 * page. Both sides field the same 30 units, and the fields given by a caller are spread last, so
 * they replace the defaults.
 */
import type { Page } from 'playwright-core'
import { storedList } from './taps'

/**
 * Each id must be among the units that storedList offers, since the search below does not check
 * for a missing one.
 */
const SQUADS = [
  'intercessor-squad',
  'hellblaster-squad',
  'eradicator-squad-with-heavy-bolters',
  'redemptor-dreadnought',
  'captain',
]
/**
 * Goes round the five squads, so each appears six times.
 */
const ids = Array.from({ length: 30 }, (_, at) => SQUADS[at % SQUADS.length]!)

/** A list of 30 units. */
export const bigList = storedList((units) => ids.map((wanted) => units.find(({ id }) => id === wanted)!))

/**
 * Both sides start from these same values.
 */
const side = { primary: 0, secondary: 0, cp: 10 }

/** The texts that a device stores for a battle between two lists of 30 units. */
export const storedBattleTexts = (fields: object) => ({
  'quorvel.battleSession.v1:anon': JSON.stringify({
    startedAt: bigList.createdAt,
    rosterId: bigList.id,
    myName: 'Anna',
    myFactionId: bigList.factionId,
    myDetachments: bigList.detachmentNames,
    opponentName: 'Ben',
    opponentArmy: {
      app: 'quorvel',
      v: 1,
      name: 'Theirs',
      faction: bigList.factionId,
      factionName: bigList.factionName,
      points: 0,
      limit: 2000,
      detachments: bigList.detachmentNames,
      units: bigList.units,
    },
    activeTurn: 'me',
    firstTurn: 'me',
    pointsLimit: 2000,
    secondaryEvents: [],
    dismissedTriggers: [],
    me: side,
    opponent: side,
    primaryByRound: { me: [], opponent: [] },
    cpLog: [],
    ...fields,
  }),
})

/**
 * The exact match applies to plain strings only, while a regular expression matches by its own
 * rules. Of several matches the first in the page is taken.
 */
export const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).first()

/** XPath condition: this text is on the page. */
export const showsText = (text: string) => `count(//*[text()="${text}"]) > 0`
