import { trk } from '@/i18n/tr'

/** The types of gang, and the book in which each is found. */
export const NECRO_FACTIONS = [
  { id: 'cawdor', name: trk('House Cawdor'), book: 'underhive' },
  { id: 'delaque', name: trk('House Delaque'), book: 'underhive' },
  { id: 'escher', name: trk('House Escher'), book: 'underhive' },
  { id: 'goliath', name: trk('House Goliath'), book: 'underhive' },
  { id: 'orlock', name: trk('House Orlock'), book: 'underhive' },
  { id: 'van-saar', name: trk('House Van Saar'), book: 'underhive' },
  { id: 'enforcers', name: trk('Palanite Enforcers'), book: 'underhive' },
  { id: 'venators', name: trk('Venator Gang'), book: 'underhive' },
  { id: 'corpse-grinders', name: trk('Corpse Grinder Cult'), book: 'underhive' },
  { id: 'outcasts', name: trk('Outcast Gang'), book: 'outlands' },
  { id: 'free-ogryns', name: trk('Free Ogryn Gang'), book: 'outlands' },
  { id: 'genestealer-cult', name: trk('Genestealer Cult'), book: 'outlands' },
  { id: 'chaos-cult', name: trk('Chaos Cult'), book: 'outlands' },
  { id: 'malstrain', name: trk('Malstrain Gang'), book: 'outlands' },
  { id: 'spyre', name: trk('Spyre Hunting Party'), book: 'outlands' },
  { id: 'squat-prospectors', name: trk('Ironhead Squat Prospectors'), book: 'outlands' },
  { id: 'ash-waste-nomads', name: trk('Ash Waste Nomads'), book: 'outlands' },
  { id: 'other', name: trk('Other Gang'), book: 'other' },
] as const

/** English name of a gang type. A type that the app doesn't know is shown by its id. */
export const factionName = (factionId: string): string =>
  NECRO_FACTIONS.find(({ id }) => id === factionId)?.name ?? factionId
