/*
 * Checks a list against the King of the Colosseum rules and returns what it finds as errors and
 * warnings. kotcIssues runs the checks in a fixed order: detachments, Epic Heroes, Toughness, then
 * the required Character and Infantry. Those last two look through the whole faction only when
 * they fail, to tell the player whether it has a fitting datasheet at all, and that answer is
 * cached across calls. Breaches of the format are errors, while questions that are left to the
 * event or not yet ruled on are warnings.
 */
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { Datasheet } from '@/w40k/data/records'
import { rosterEdition, rosterFaction } from '@/w40k/data/registry'
import type { Roster, RosterUnit, ValidationIssue } from '../records'
import { clusterByAttachment } from '../rules/attachment/attachment'
import { error, joinNames, unique, warning } from '../rules/findings'
import { fieldedDatasheet } from '../rules/muster'
import { hasRole } from '../rules/roles'
import { isCharacterUpgraded } from '../rules/warlord'
import { unitData } from '../unitData'
import { isKotc, KOTC } from './kotc'
import { builtToughness, printedToughness } from './toughness'

export const isEpicHero = (datasheet: Datasheet | undefined) => hasRole(datasheet, 'Epic Hero')

/**
 * The datasheet's keyword is enough; without it, an upgrade can make the unit count, for which the
 * list's detachments matter too.
 */
const isCharacter = (roster: Roster, unit: RosterUnit, datasheet: Datasheet | undefined): boolean =>
  Boolean(datasheet?.keywords.includes('Character')) ||
  isCharacterUpgraded(roster.detachmentNames, datasheet, unit)

/**
 * Counts the Infantry in three ways. A Captain attached to a Squad gives 1 for `units`, because
 * the group counts once, and 1 for `notCharacters`, the Squad. A second Squad on its own makes
 * both 2.
 */
function infantryReadings(roster: Roster) {
  const infantry = roster.units.flatMap((unit) => {
    const datasheet = fieldedDatasheet(roster, unit)
    if (!datasheet?.keywords.includes('Infantry')) return []
    return [{ unit, character: isCharacter(roster, unit, datasheet) }]
  })
  // Lets a group count as soon as one of its units is Infantry, even if the others are not.
  const members = new Set(infantry.map(({ unit }) => unit))
  return {
    /** A Leader with the unit it leads counts as one. */
    units: clusterByAttachment(roster, roster.units).filter((group) =>
      group.some((unit) => members.has(unit)),
    ).length,
    notCharacters: infantry.filter(({ character }) => !character).length,
    notWarlord: infantry.filter(({ unit }) => !unit.warlord).length,
  }
}

/**
 * Answers of factionOffers by edition and faction. They rest on the faction's datasheets and not
 * on the units in a list, so adding or removing units doesn't make an entry stale.
 */
const offers = new Map<string, { infantry: boolean; character: boolean }>()

/**
 * Goes by the printed Toughness, so a Character that a rule raises above 9 can still be the
 * required one; toughnessIssues reports the raise separately.
 */
const allows = (datasheet: Datasheet) =>
  !isEpicHero(datasheet) && printedToughness(datasheet) <= KOTC.maxToughness

/** Whether the faction has any Infantry, and any Character, that the format allows. */
function factionOffers(roster: Roster) {
  const key = [rosterEdition(roster), roster.factionId].join('|')
  let offer = offers.get(key)
  if (!offer) {
    const faction = rosterFaction(roster)
    const allowed = (faction?.units ?? []).filter((datasheet) => allows(datasheet))
    offer = {
      infantry: allowed.some((datasheet) => datasheet.keywords.includes('Infantry')),
      character: allowed.some((datasheet) => datasheet.keywords.includes('Character')),
    }
    offers.set(key, offer)
  }
  return offer
}

const nameList = (names: readonly string[]) => joinNames(unique(names))

function detachmentIssues({ detachmentNames }: Roster): ValidationIssue[] {
  if (detachmentNames.length <= KOTC.detachments) return []
  const names = detachmentNames.map(tg)
  return [
    error(
      'kotc-detachments',
      tr('One Detachment only'),
      names.length === 2
        ? tr(
            '{a} and {b} are both selected. King of the Colosseum takes one Detachment, at any Detachment Point cost.',
            { a: names[0], b: names[1] },
          )
        : tr(
            '{join} are all selected. King of the Colosseum takes one Detachment, at any Detachment Point cost.',
            { join: names.join(' & ') },
          ),
    ),
  ]
}

function toughnessIssues(roster: Roster, alliedNote: string): ValidationIssue[] {
  const max = KOTC.maxToughness
  const readings = roster.units
    .filter((unit) => unitData(roster, unit))
    .map((unit) => ({ unit, ...builtToughness(roster, unit) }))
  const issues: ValidationIssue[] = []
  for (const { unit, printed, built, sources } of readings) {
    // The higher value decides, so a printed 10 is refused even if the build lowers it to 9.
    if (Math.max(printed, built) <= max) continue
    const onCard = printed > max
    issues.push(
      error(
        [onCard ? 'kotc-toughness' : 'kotc-toughness-built', unit.uid],
        tr('{unit} has Toughness {t}; the most allowed is {max}', {
          unit: tg(unit.name),
          t: onCard ? printed : built,
          max,
        }),
        onCard
          ? tr('King of the Colosseum allows no datasheet above Toughness {max}.', { max })
          : tr(
              'Raised from {printed} by {source} while the list is built. A Toughness raised once the battle has begun is allowed.',
              { printed, source: nameList(sources) },
            ),
      ),
    )
  }
  const atMax = readings.filter((reading) => reading.printed === max)
  if (atMax.length > KOTC.toughness9Units) {
    issues.push(
      error(
        'kotc-toughness-units',
        tr('Only one Toughness {t} unit: {units}', {
          t: max,
          units: atMax.map(({ unit }) => tg(unit.name)).join(', '),
        }),
        tr(
          'King of the Colosseum allows one Toughness {t} unit. Each copy and each Dedicated Transport counts.',
          { t: max },
        ) + alliedNote,
      ),
    )
  }
  // Takes only units that are raised to exactly 9; one raised beyond that already has its error
  // from the loop above.
  const raised = readings.filter((reading) => reading.printed < max && reading.built === max)
  // A single raised unit fits the one place, as 0 + 1 is not above 1. With a printed 9 beside it
  // the total is 2, and each raised unit gets a warning.
  if (atMax.length + raised.length <= KOTC.toughness9Units) return issues
  for (const reading of raised) {
    // This can't be empty, since the total is at least 2 here and only the unit itself is left
    // out.
    const others = [...atMax, ...raised.filter((other) => other !== reading)].map(({ unit }) => unit.name)
    issues.push(
      warning(
        ['kotc-toughness-raised', reading.unit.uid],
        tr('{unit} reaches Toughness {t} with {source}; it may count as your Toughness {t} unit', {
          unit: tg(reading.unit.name),
          t: max,
          source: nameList(reading.sources),
        }),
        tr(
          'Play On Tabletop has not ruled on a unit raised to Toughness {t} while the list is built. {others} already counts as one.',
          { t: max, others: nameList(others) },
        ),
      ),
    )
  }
  return issues
}

function characterIssue(roster: Roster, alliedNote: string): ValidationIssue[] {
  // An Epic Hero or a unit with a printed Toughness above 9 doesn't meet the requirement, even if
  // it is a Character.
  const found = roster.units.some((unit) => {
    const datasheet = unitData(roster, unit)
    return datasheet && isCharacter(roster, unit, datasheet) && allows(datasheet)
  })
  if (found) return []
  const detail = factionOffers(roster).character
    ? tr('King of the Colosseum asks for a Character unit, chosen as the Warlord.')
    : tr(
        'King of the Colosseum asks for a Character unit, chosen as the Warlord, and {faction} has none it allows.',
        { faction: tg(roster.factionName) },
      )
  return [error('kotc-character', tr('The army needs a Character to be its Warlord'), detail + alliedNote)]
}

function infantryIssue(roster: Roster, alliedNote: string): ValidationIssue[] {
  const { units, notCharacters, notWarlord } = infantryReadings(roster)
  if (units < KOTC.infantryUnits) {
    const detail = factionOffers(roster).infantry
      ? tr('Characters count, and a Leader with the unit it leads counts as one unit.')
      : tr(
          'Characters count, and a Leader with the unit it leads counts as one unit. {faction} has no Infantry datasheet King of the Colosseum allows.',
          { faction: tg(roster.factionName) },
        )
    return [
      error(
        'kotc-infantry',
        tr('The army needs two Infantry units ({n} now)', { n: units }),
        detail + alliedNote,
      ),
    ]
  }
  // Reached only when the lenient count has found two units. The stricter one asks for two that
  // aren't Characters and two that aren't the Warlord, so a Captain and a Chaplain, with 0 of the
  // first kind, get the warning.
  if (Math.min(notCharacters, notWarlord) >= KOTC.infantryUnits) return []
  return [
    warning(
      'kotc-infantry-strict',
      tr('Some events still ask for two Infantry units that are not Characters'),
      tr(
        'This army has {n}. Play On Tabletop’s page lets Characters count towards the two, so the list is legal there; check what your event asks for.',
        { n: notCharacters },
      ) + alliedNote,
    ),
  ]
}

export function kotcIssues(roster: Roster): ValidationIssue[] {
  if (!isKotc(roster)) return []
  const allied = roster.units.some((unit) => unit.alliedFactionId)
  // The space in front lets the checks append the note straight to a finished sentence.
  const alliedNote = allied ? ` ${tr('Allied units count too.')}` : ''
  const heroes = roster.units.filter((unit) => isEpicHero(unitData(roster, unit)))
  // Later issues are pushed into this array, so detachmentIssues must return a new one at each
  // call.
  const issues = detachmentIssues(roster)
  if (heroes.length) {
    issues.push(
      error(
        'kotc-epic-hero',
        tr('Epic Heroes cannot be taken in King of the Colosseum'),
        nameList(heroes.map((unit) => unit.name)),
      ),
    )
  }
  issues.push(...toughnessIssues(roster, alliedNote))
  // Spares a player who has just started a list the errors about a missing Character and Infantry.
  if (!roster.units.length) return issues
  return [...issues, ...characterIssue(roster, alliedNote), ...infantryIssue(roster, alliedNote)]
}
