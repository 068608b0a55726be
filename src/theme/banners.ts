/*
 * Maps ids to bundled banner pictures and hands them out only while banner art is on. There are
 * separate tables for factions, features and systems, and the three getters pass theirs to one
 * shared lookup, which checks the art switch. The faction table also feeds the list that is
 * preloaded. The tables are built once, when the module loads, while the switch is read again at
 * every lookup.
 */
import type { ImageSourcePropType } from 'react-native'
import { lookupTable } from '@/basics/lookupTable'
import { preloadPictures } from '@/platform/pictures'
import adeptaSororitas from '../../assets/banners/adepta-sororitas.webp'
import adeptusCustodes from '../../assets/banners/adeptus-custodes.webp'
import adeptusMechanicus from '../../assets/banners/adeptus-mechanicus.webp'
import aeldari from '../../assets/banners/aeldari.webp'
import astraMilitarum from '../../assets/banners/astra-militarum.webp'
import blackTemplars from '../../assets/banners/black-templars.webp'
import bloodAngels from '../../assets/banners/blood-angels.webp'
import chaosDaemons from '../../assets/banners/chaos-daemons.webp'
import chaosKnights from '../../assets/banners/chaos-knights.webp'
import chaosSpaceMarines from '../../assets/banners/chaos-space-marines.webp'
import darkAngels from '../../assets/banners/dark-angels.webp'
import deathGuard from '../../assets/banners/death-guard.webp'
import deathwatch from '../../assets/banners/deathwatch.webp'
import drukhari from '../../assets/banners/drukhari.webp'
import emperorsChildren from '../../assets/banners/emperors-children.webp'
import genestealerCults from '../../assets/banners/genestealer-cults.webp'
import greyKnights from '../../assets/banners/grey-knights.webp'
import imperialAgents from '../../assets/banners/imperial-agents.webp'
import imperialKnights from '../../assets/banners/imperial-knights.webp'
import leaguesOfVotann from '../../assets/banners/leagues-of-votann.webp'
import necrons from '../../assets/banners/necrons.webp'
import orks from '../../assets/banners/orks.webp'
import spaceMarines from '../../assets/banners/space-marines.webp'
import spaceWolves from '../../assets/banners/space-wolves.webp'
import w40k11e from '../../assets/banners/systems/w40k-11e.webp'
import tauEmpire from '../../assets/banners/tau-empire.webp'
import thousandSons from '../../assets/banners/thousand-sons.webp'
import threatRange from '../../assets/banners/threat-range.webp'
import tyranids from '../../assets/banners/tyranids.webp'
import worldEaters from '../../assets/banners/world-eaters.webp'
import { bannerArtOff } from './tokens'

export type BannerPicture = ImageSourcePropType

/**
 * The keys are the ids that callers pass to `getFactionBanner`, so they must match exactly. A new
 * banner needs both an import above and a row here; the preload list is derived from this table
 * and then picks it up by itself.
 */
export const FactionBanners = lookupTable<BannerPicture>([
  ['adepta-sororitas', adeptaSororitas],
  ['adeptus-custodes', adeptusCustodes],
  ['adeptus-mechanicus', adeptusMechanicus],
  ['aeldari', aeldari],
  ['astra-militarum', astraMilitarum],
  ['black-templars', blackTemplars],
  ['blood-angels', bloodAngels],
  ['chaos-daemons', chaosDaemons],
  ['chaos-knights', chaosKnights],
  ['chaos-space-marines', chaosSpaceMarines],
  ['dark-angels', darkAngels],
  ['death-guard', deathGuard],
  ['deathwatch', deathwatch],
  ['drukhari', drukhari],
  ['emperors-children', emperorsChildren],
  ['genestealer-cults', genestealerCults],
  ['grey-knights', greyKnights],
  ['imperial-agents', imperialAgents],
  ['imperial-knights', imperialKnights],
  ['leagues-of-votann', leaguesOfVotann],
  ['necrons', necrons],
  ['orks', orks],
  ['space-marines', spaceMarines],
  ['space-wolves', spaceWolves],
  ['tau-empire', tauEmpire],
  ['thousand-sons', thousandSons],
  ['tyranids', tyranids],
  ['world-eaters', worldEaters],
])

/** All faction banners, to load them ahead of the first screen. */
export const FactionBannerAssets: readonly BannerPicture[] = Object.values(FactionBanners)

/**
 * Kept apart from the factions, so this picture isn't part of the preloaded list.
 */
export const FeatureBanners = lookupTable<BannerPicture>([['threat-range', threatRange]])
export const SystemBanners = lookupTable<BannerPicture>([['w40k-11e', w40k11e]])

/**
 * Gives undefined for a null, missing or empty id, and for every id while art is off. The switch
 * is read at the moment of the call, so a caller that keeps the result must ask again after the
 * setting changes.
 */
const lookUp = (banners: Readonly<Record<string, BannerPicture>>, id?: string | null) =>
  id && !bannerArtOff() ? banners[id] : undefined

/** The faction's banner. Without one, or while art is off, the caller shows its own picture or a plain band. */
export const getFactionBanner = (factionId?: string | null) => lookUp(FactionBanners, factionId)
export const getFeatureBanner = (feature: string) => lookUp(FeatureBanners, feature)
/**
 * Follows the art switch as well: "w40k-11e" gives its picture while art is on, and undefined
 * while it is off.
 */
export const getSystemBanner = (systemId: string) => lookUp(SystemBanners, systemId)

/**
 * Covers the faction banners alone and doesn't consult the art switch, so they are requested even
 * while the getters return undefined.
 */
export const preloadBanners = (): Promise<void> => preloadPictures(FactionBannerAssets)
