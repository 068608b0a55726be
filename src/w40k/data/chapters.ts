/** The factions that are Space Marine Chapters, and so share the rules that all Chapters have. */
export const CHAPTERS: readonly string[] = [
  'space-marines',
  'black-templars',
  'blood-angels',
  'dark-angels',
  'deathwatch',
  'space-wolves',
]
