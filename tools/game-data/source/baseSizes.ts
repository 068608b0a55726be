export const words = (name: string): string[] =>
  name
    .toLowerCase()
    .replace(' w/', ' with ')
    .split(/[^a-z0-9]+/)
    .map((word) => word.replace(/[sz]$/, ''))

/** The statline whose label is most similar to the model's name, word by word. */
export function statlineOf<T extends { label: string }>(model: string, lines: T[]): T | undefined {
  const own = words(model)
  const apart = ({ label }: T) => {
    const theirs = words(label)
    const shared = theirs.filter((word) => own.includes(word)).length
    return theirs.length + own.length - 2 * shared
  }
  return [...lines].sort((a, b) => apart(a) - apart(b))[0]
}

/**
 * Finds the base size for a statline in a text such as "32mm", "Boy: 32mm", "Ann, Bob: 40mm" or "28.5mm (Cenobyte
 * Servitor)".
 */
export function baseSizeOf(text: string, label: string): string {
  const parts = [
    ...text.matchAll(/(?:^|\n)([^:\n]+): ([^\n]+)/g),
    ...[...text.matchAll(/(?:^|, )([^,(]+) \(([^)]+)\)/g)].map(([all, base, who]) => [all, who, base]),
  ].flatMap(([, who = '', base = '']) => who.split(', ').map((label) => ({ label, base })))
  const own = words(label)
  const meant = parts.filter((part) => {
    const theirs = words(part.label)
    return theirs.every((word) => own.includes(word)) || own.every((word) => theirs.includes(word))
  })
  const others = parts.find((part) => /^other models$/i.test(part.label)) ?? parts[0]
  const base = (statlineOf(label, meant) ?? others)?.base ?? text
  return base.replace(/ Oval Base$/i, '').trim()
}

/** Ignores exceptions in brackets: "28.5mm (Dishonoured model 40mm)". */
const measures = (base: string) => (base.replace(/ \(.*/, '').match(/\d+(\.\d+)?/g) ?? []).map(Number)

/**
 * The size printed today, unless it says no more than the older one: "Large Flying Base" says less than "60mm flying
 * base".
 */
export function currentBaseSize(older: string, printed: string): string {
  const [before, now] = [measures(older), measures(printed)]
  if (!older) return printed
  if (!now.length) return !before.length && /flying/i.test(printed) ? printed : older
  const same = now.length === before.length && now.every((mm, at) => Math.abs(mm - before[at]!) <= 1)
  return same ? older : printed
}
