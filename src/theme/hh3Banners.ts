/*
 * Maps the ids of the Horus Heresy factions to their banner pictures and gives their themes in the
 * colours of the current mode. Each picture request passes through one check that withholds it
 * while banner art is off, and each theme request reads the palette mode anew. The table has the
 * same ids as the rows in hh3Themes, so a faction added there needs an entry here to have a
 * picture. Nothing is cached, so callers must ask again after a setting changes.
 */
import { lookupTable } from '@/basics/lookupTable'
import alphaLegion from '../../assets/banners/hh3/alpha-legion.webp'
import anathemaPsykana from '../../assets/banners/hh3/anathema-psykana.webp'
import blackshields from '../../assets/banners/hh3/blackshields.webp'
import bloodAngels from '../../assets/banners/hh3/blood-angels.webp'
import cultsAbominatio from '../../assets/banners/hh3/cults-abominatio.webp'
import daemonsOfTheRuinstorm from '../../assets/banners/hh3/daemons-of-the-ruinstorm.webp'
import darkAngels from '../../assets/banners/hh3/dark-angels.webp'
import deathGuard from '../../assets/banners/hh3/death-guard.webp'
import divisioAssassinorum from '../../assets/banners/hh3/divisio-assassinorum.webp'
import emperorsChildren from '../../assets/banners/hh3/emperors-children.webp'
import hero from '../../assets/banners/hh3/hero.webp'
import heroB from '../../assets/banners/hh3/hero-b.webp'
import imperialFists from '../../assets/banners/hh3/imperial-fists.webp'
import imperialisMilitia from '../../assets/banners/hh3/imperialis-militia.webp'
import ironHands from '../../assets/banners/hh3/iron-hands.webp'
import ironWarriors from '../../assets/banners/hh3/iron-warriors.webp'
import knightsErrant from '../../assets/banners/hh3/knights-errant.webp'
import legioCustodes from '../../assets/banners/hh3/legio-custodes.webp'
import legioTitanicus from '../../assets/banners/hh3/legio-titanicus.webp'
import legionesAstartes from '../../assets/banners/hh3/legiones-astartes.webp'
import mechanicum from '../../assets/banners/hh3/mechanicum.webp'
import nightLords from '../../assets/banners/hh3/night-lords.webp'
import questorisFamilia from '../../assets/banners/hh3/questoris-familia.webp'
import ravenGuard from '../../assets/banners/hh3/raven-guard.webp'
import salamanders from '../../assets/banners/hh3/salamanders.webp'
import shatteredLegions from '../../assets/banners/hh3/shattered-legions.webp'
import skitariiConclaves from '../../assets/banners/hh3/skitarii-conclaves.webp'
import solarAuxilia from '../../assets/banners/hh3/solar-auxilia.webp'
import sonsOfHorus from '../../assets/banners/hh3/sons-of-horus.webp'
import spaceWolves from '../../assets/banners/hh3/space-wolves.webp'
import thousandSons from '../../assets/banners/hh3/thousand-sons.webp'
import ultramarines from '../../assets/banners/hh3/ultramarines.webp'
import whiteScars from '../../assets/banners/hh3/white-scars.webp'
import wordBearers from '../../assets/banners/hh3/word-bearers.webp'
import worldEaters from '../../assets/banners/hh3/world-eaters.webp'
import type { BannerPicture } from './banners'
import { type FactionTheme, HH3_DEFAULT_THEME, hh3Theme, themeForMode } from './factionThemes'
import { bannerArtOff, paletteMode } from './tokens'

// The pictures and colours of the Horus Heresy. A picture is loaded when it is first shown.

export const HH3Banners = lookupTable<BannerPicture>([
  ['alpha-legion', alphaLegion],
  ['anathema-psykana', anathemaPsykana],
  ['blackshields', blackshields],
  ['blood-angels', bloodAngels],
  ['cults-abominatio', cultsAbominatio],
  ['daemons-of-the-ruinstorm', daemonsOfTheRuinstorm],
  ['dark-angels', darkAngels],
  ['death-guard', deathGuard],
  ['divisio-assassinorum', divisioAssassinorum],
  ['emperors-children', emperorsChildren],
  ['imperial-fists', imperialFists],
  ['imperialis-militia', imperialisMilitia],
  ['iron-hands', ironHands],
  ['iron-warriors', ironWarriors],
  ['knights-errant', knightsErrant],
  ['legio-custodes', legioCustodes],
  ['legio-titanicus', legioTitanicus],
  ['legiones-astartes', legionesAstartes],
  ['mechanicum', mechanicum],
  ['night-lords', nightLords],
  ['questoris-familia', questorisFamilia],
  ['raven-guard', ravenGuard],
  ['salamanders', salamanders],
  ['shattered-legions', shatteredLegions],
  ['skitarii-conclaves', skitariiConclaves],
  ['solar-auxilia', solarAuxilia],
  ['sons-of-horus', sonsOfHorus],
  ['space-wolves', spaceWolves],
  ['thousand-sons', thousandSons],
  ['ultramarines', ultramarines],
  ['white-scars', whiteScars],
  ['word-bearers', wordBearers],
  ['world-eaters', worldEaters],
])

/**
 * The switch is read on each call and not once at import, so turning the art off affects the next
 * request. Undefined therefore has two meanings for a caller: the art is off, or the id has no
 * picture.
 */
const unlessOff = (picture: BannerPicture | undefined) => (bannerArtOff() ? undefined : picture)

/**
 * Null, undefined and an empty id are turned away before the lookup. Unlike hh3Theme, this has no
 * fallback: an unknown id gets the colours of "legiones-astartes" but no picture, so callers must
 * be able to draw a banner without one.
 */
export const getHH3Banner = (id?: string | null) => (id ? unlessOff(HH3Banners[id]) : undefined)
/**
 * The hero pictures are not in the table, so no faction id can reach them; asking getHH3Banner for
 * "hero" gives undefined.
 */
export const getHH3HeroBanner = () => unlessOff(hero)
export const getHH3HeroBannerB = () => unlessOff(heroB)

/** The theme, with its accents adjusted to the current colour mode. */
export const hh3ThemeForMode = (id?: string | null): FactionTheme => themeForMode(hh3Theme(id), paletteMode())
/**
 * In dark mode this is HH3_DEFAULT_THEME itself, because its accent #37C6E8 needs no change. In
 * light mode each call builds a new object, with the accent darkened to #00637D and accentOnArt
 * still #63E2FF, so don't rely on identity between calls.
 */
export const hh3DefaultForMode = (): FactionTheme => themeForMode(HH3_DEFAULT_THEME, paletteMode())
