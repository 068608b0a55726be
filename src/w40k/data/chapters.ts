/** The factions that are Chapters of the Space Marines and share what is theirs. */
export const CHAPTERS: readonly string[] = [
  'space-marines',
  'black-templars',
  'blood-angels',
  'dark-angels',
  'deathwatch',
  'space-wolves',
]
