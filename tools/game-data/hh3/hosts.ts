/*
 * Builds the auxiliary detachments through which an army can field units of another list: daemons
 * for Astartes and Solar Auxilia, and militia for Solar Auxilia. `filledFrom` ties each slot table
 * to one army list, `hostPerTercio` adds the terms that the Solar Auxilia entries share, and the
 * exported map adds the fields that are the same for all of them. This runs once, when the module
 * loads. The daemon slot arrays are shared between detachments and not copied, so changing one in
 * place would change both.
 */
import type { HH3DetachmentDef, HH3SlotDef } from '@/hh3/data/records'
import type { ListId } from './lists.ts'

/** Slots for units of another army list than the detachment's, by the names of these units. */
const filledFrom = (list: ListId, slots: Record<string, [role: string, max: number]>): HH3SlotDef[] =>
  Object.entries(slots).map(([units, [role, max]]) => ({
    role: `${role} - ${units} Only`,
    max,
    fillFactions: [list],
  }))

/**
 * The first entry becomes a slot with the role "Command - Herald of Tzeentch Only" and a maximum
 * of 1.
 */
const OF_TZEENTCH = filledFrom('daemons-of-the-ruinstorm', {
  'Herald of Tzeentch': ['Command', 1],
  'Horrors of Tzeentch': ['Troops', 2],
  'Flamers of Tzeentch': ['Support', 1],
  'Screamers of Tzeentch': ['Fast Attack', 1],
})

const OF_SLAANESH = filledFrom('daemons-of-the-ruinstorm', {
  'Herald of Slaanesh': ['Command', 1],
  Daemonettes: ['Troops', 2],
  'Slaaneshi Fiends': ['Heavy Assault', 1],
  'Slaaneshi Seekers': ['Fast Attack', 1],
})

/**
 * Leaves out the two fields that the export sets, so the compiler rejects an entry that gives its
 * own.
 */
type Host = Omit<HH3DetachmentDef, 'kind' | 'disabledByDefault'>

/** A detachment that a Solar Auxilia doctrine allows for each Tercio of one kind, at no cost. */
const hostPerTercio = (tercio: string, host: Host): Host => ({
  ...host,
  gate: { legion: 'solar-auxilia' },
  forEach: tercio,
  earnsNoCredits: true,
})

/**
 * `hostPerTercio` spreads the entry first, so a `gate` or `forEach` given inside its argument
 * would be overwritten.
 */
const HOSTS: Host[] = [
  {
    id: 'aetheric-incursion',
    name: 'Ætheric Incursion',
    slots: OF_TZEENTCH,
    auxCost: 1,
    gate: { astartes: true },
    allegiance: 'traitor',
    requiresRole: ['Esoterist', 'Prosperine Sorcerer'],
    neverAllied: true,
  },
  {
    id: 'rapturous-host',
    name: 'Rapturous Host',
    slots: OF_SLAANESH,
    auxCost: 1,
    gate: { astartes: true },
    allegiance: 'traitor',
    requiresRole: ['Esoterist'],
  },
  hostPerTercio('Infantry Tercio', {
    id: 'auxilia-aetheric-incursion',
    name: 'Ætheric Incursion Detachment',
    slots: OF_TZEENTCH,
  }),
  hostPerTercio('Infantry Tercio', {
    id: 'antemasque',
    name: 'Antemasque Detachment',
    slots: OF_SLAANESH,
    neverAllied: true,
  }),
  hostPerTercio('Veletaris Tercio', {
    id: 'helot-tercio',
    name: 'Helot Tercio',
    slots: filledFrom('imperialis-militia', {
      'Discipline Master Cadre': ['Command', 1],
      'Infantry Troop or Levy Troop': ['Troops', 2],
      'Militia Medicae or Fire Support Troop': ['Support', 1],
    }),
    subFactionsOf: 'imperialis-militia',
  }),
]

/** Detachments of daemons and serfs that other armies can call upon. */
export const DAEMON_AND_SERF_DETACHMENTS: HH3DetachmentDef[] = HOSTS.map((host) => ({
  ...host,
  kind: 'auxiliary',
  disabledByDefault: true,
}))
