/*
 * Builds a roster file in BattleScribe's XML format as a tree of elements, which xmlDocument turns
 * into text. The roster element holds the total cost and a single force. In that force the choices
 * for the whole list come first, then one selection for each unit.
 */
import type { EditionId } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import { rosterPatrol } from '@/w40k/lists/formats/patrolLists'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import type { Roster } from '@/w40k/lists/records'
import { dispositionOf, englishGameSize } from './exportedArmy'
import { unitSelectionElement } from './unitXml'
import { XML_ID_PLACEHOLDER, type XmlElement, xmlDocument, xmlElement } from './xml'
import { costs, upgrade } from './xmlParts'

export const BS_11E_SYSTEM_ID = 'sys-352e-adc2-7639-d610'
export const BS_10E_SYSTEM_ID = 'sys-352e-adc2-7639-d6a9'

/**
 * The record type requires an entry for each edition, so the lookup in rosterXml finds a system
 * for any EditionId, and a new edition does not compile until it is added here.
 */
const SYSTEMS: Readonly<Record<EditionId, { id: string; name: string }>> = {
  '11e': { id: BS_11E_SYSTEM_ID, name: 'Warhammer 40,000 11th Edition' },
  '10e': { id: BS_10E_SYSTEM_ID, name: 'Warhammer 40,000 10th Edition' },
}

/**
 * Nests the chosen values in an upgrade that is named after the setting: 'Detachment' holds one
 * inner upgrade for each detachment.
 */
const configuration = (name: string, values: readonly string[]): XmlElement =>
  upgrade(name, 1, [
    xmlElement(
      'selections',
      {},
      values.map((value) => upgrade(value)),
    ),
  ])

/** The list as an XML roster file that includes each unit's datasheet, with all changes applied. */
export function rosterXml(roster: Roster): string {
  const system = SYSTEMS[rosterEdition(roster)]
  const disposition = dispositionOf(roster)
  const selections = [
    configuration('Detachment', roster.detachmentNames),
    ...(disposition ? [configuration('Force Disposition', [disposition])] : []),
    configuration('Battle Size', [englishGameSize(roster, 'points limit')]),
    ...roster.units.map((unit) => unitSelectionElement(roster, unit)),
  ]
  // All detachments share this one force, with their names joined by " & ". A list without any is
  // called "Army".
  const force = xmlElement(
    'force',
    {
      id: XML_ID_PLACEHOLDER,
      name: roster.detachmentNames.join(' & ') || 'Army',
      entryId: XML_ID_PLACEHOLDER,
      catalogueId: XML_ID_PLACEHOLDER,
      catalogueRevision: 1,
      catalogueName: roster.factionName,
    },
    [xmlElement('selections', {}, selections)],
  )
  // A Combat Patrol costs 0 here, in line with the text layouts, which leave its points out.
  return xmlDocument(
    xmlElement(
      'roster',
      {
        id: XML_ID_PLACEHOLDER,
        name: roster.name,
        battleScribeVersion: '2.03',
        gameSystemId: system.id,
        gameSystemName: system.name,
        gameSystemRevision: 1,
        xmlns: 'http://www.battlescribe.net/schema/rosterSchema',
      },
      [costs(rosterPatrol(roster) ? 0 : rosterPoints(roster)), xmlElement('forces', {}, [force])],
    ),
  )
}
