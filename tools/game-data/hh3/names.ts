import { normalizedSpelling } from '../source/names.ts'

/** Spellings that are wrong in the sources, or not uniform. */
const SPELT: [RegExp, string][] = [
  [/\bSupremecy\b/g, 'Supremacy'],
  [/\bUrsurax\b/g, 'Ursarax'],
  [/\bMagesterium\b/g, 'Magisterium'],
  [/\bArtilleryTercio\b/g, 'Artillery Tercio'],
  [/^(?:Mechanicum - Sub-faction|Skitarii Sub Factions)$/, 'Faction Trait'],
  [/\bBattle-Pigrym\b/g, 'Battle-Pilgrym'],
  [/\bBattle-Pilgrym Marshall\b/g, 'Battle-Pilgrym Marshal'],
  [/\bSenoris\b/g, 'Senioris'],
  [/\blaster blaster/g, 'laser blaster'],
  [/\bDuell?ists?'?s? Edge\b/g, "Duellist's Edge"],
  [/\bCritical Hits?\s*\(/g, 'Critical Hit ('],
  [/\bPoison \(/g, 'Poisoned ('],
  [/\bOrdinance\b/g, 'Ordnance'],
  [/\bMacros-auspex\b/g, 'Macro-auspex'],
  [/\bConquerer\b/g, 'Conqueror'],
  [/\bEmmissary\b/g, 'Emissary'],
  [/\bUntterblight\b/g, 'Utterblight'],
  [/\bPalantine\b/g, 'Palatine'],
  [/\bAuxillia\b/g, 'Auxilia'],
  [/\banvilus\b/g, 'Anvillus'],
  [/\bcharnabal saber\b/g, 'charnabal sabre'],
  [/^2 Illiastus assault Cannon$/, 'Two Iliastus Assault Cannons'],
  [/\bFeel no Pain\b/g, 'Feel No Pain'],
  [/\bFeel No Pain \((\d)\)/g, 'Feel No Pain ($1+)'],
  [/\bAuto-repair\b/g, 'Auto-Repair'],
  [/\bMacro-Auspex\b/g, 'Macro-auspex'],
  [/\bMilitia Rifle\b/g, 'Militia rifle'],
  [/\bVulkan mega-bolter\b/g, 'Vulcan mega-bolter'],
  [/\batropos phasecutter\b/g, 'Atrapos phasecutter'],
  [/\blluminarum\b/, 'Illuminarum'],
  [/\bVanguard \((\d)\+\)/g, 'Vanguard ($1)'],
  [/\(Transport \(Flyer\)/, '(Flyer, Transport)'],
  [/\(Secondary$/, '(Secondary)'],
  [/\bPintle Mounted Bolter$/, 'Pintle Mounted bolter'],
  [/\btwin Twin\b/, 'twin'],
  // Give hunter-killer missiles on the front of the hull their full name: some sources only say "Hull (Front) Mounted".
  [
    /^(?:Hunter-killer missile )?Hull \(Front\)(?: Mounted| hunter-killer missile)$/,
    'Hull (Front) Mounted hunter-killer missile',
  ],
  // Leave out the gun of the turret: the autocannon stays when that gun is exchanged.
  [/^(Co-axial Autocannon) \(Kratos battle cannon\)$/, '$1'],
  [/ - Sergeant only$/, ''],
  // Remove the asterisk after values such as "(1.5*)". Its footnote says that the rules don't state how such values are
  // rounded.
  [/\*\)$/, ')'],
  // The gun in the fist can be exchanged, so it isn't part of the name.
  [/\b(Gravis (?:power |chain)fist) and one combi-bolter\b/, '$1 with in-built ranged weapon'],
  [/\bLasrifle - Volley\b/, 'Lasrifle'],
  [/\bnetronium\b/, 'neutronium'],
  // Typos in the headings above options.
  [/\bmay exchanged its\b/, 'may exchange its'],
  [/^The Iconoclast exchanged its\b/, 'The Iconoclast may exchange its'],
  [/\b(may have its .+) exchange for\b/, '$1 exchanged for'],
  [/\bin thus Unit\b/, 'in this Unit'],
  [/\bupto\b/, 'up to'],
  [/\bone item pintle weapon\b/, 'one pintle weapon'],
  // Replace instructions that the sources use as names with proper names: "Or Paired …" becomes "Paired …".
  [/^Or (?=Paired )/, ''],
  [/^One Model may have one (.+) selected for it\b/, '$1'],
  [/^1-5 may exchange bolter for (.+)$/, 'Bolt pistol and $1'],
  [/\bAdditional Weapon Options\b/, 'Melee weapon and ranged weapon'],
  [/^Every Model in this Unit may have melta bombs\b/, 'Melta bombs'],
  [/^Every model in the Unit may have (Melta bombs)$/, '$1 for all models'],
  [/\bUnit swaps Bolt Pistol for Combat Shields\b/, 'Combat shields for all models'],
  [
    /\bEvery Model in this Unit may have its bolt pistol exchanged for a Combat shield\b/,
    'Combat shields for all models',
  ],
  [/^Quad Launcher - \(Frag\) \(Shatter\)$/, 'Quad launcher with frag and shatter shells'],
]

export function correctedSpelling(text: string): string {
  let out = normalizedSpelling(text)
  for (const [wrong, right] of SPELT) out = out.replace(wrong, right)
  return out
}

/** Cleans up the title of a group: "May exchange it's bolter for;" becomes "May exchange its bolter for:". */
export function groupName(text: string): string {
  const name = correctedSpelling(text)
    .replace(/^\d\)\s*/, '')
    .replace(/\bit's\b/g, 'its')
    // Leave out the condition: the app states it itself.
    .replace(/^If has .* may take/, 'May take')
    .replace(/[;:.,\s]+$/, '')
    .trim()
  return /\b(?:for|following|of|from|take|may have|options?)$/i.test(name) ? `${name}:` : name
}

const worded = (text: string) => ` ${text.toLowerCase().replace(/[-:]/g, ' ')} `

/** Whether a text mentions something by name. */
export const mentions = (text: string, name: string): boolean => worded(text).includes(worded(name))

/** The item that an exchange gives up: the bolter in "May have its bolter exchanged for one heavy bolter". */
export const exchangedItemIn = (title: string): string =>
  /exchange|replace|swap/i.test(title) ? title.replace(/\s(?:for|with)\b(?!.*\s(?:for|with)\b).*$/i, '') : ''
