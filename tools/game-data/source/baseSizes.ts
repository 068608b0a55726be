const words = (name: string) =>
  name
    .toLowerCase()
    .split(/[^a-z0-9]+/)
    .map((word) => word.replace(/[sz]$/, ''))

/** The statline of a model: of its name, else the one that shares most words with it. */
export function lineOf<T extends { label: string }>(model: string, lines: T[]): T | undefined {
  const own = words(model)
  const apart = ({ label }: T) => {
    const theirs = words(label)
    const shared = theirs.filter((word) => own.includes(word)).length
    return theirs.length + own.length - 2 * shared
  }
  return [...lines].sort((a, b) => apart(a) - apart(b))[0]
}

/** "32mm", or a size for each model: "Boy: 32mm", "Ann, Bob: 40mm", "28.5mm (Cenobyte Servitor)". */
export function baseOf(text: string, label: string): string {
  const parts = [
    ...text.matchAll(/(?:^|\n)([^:\n]+): ([^\n]+)/g),
    ...[...text.matchAll(/(?:^|, )([^,(]+) \(([^)]+)\)/g)].map(([all, base, who]) => [all, who, base]),
  ].flatMap(([, who = '', base = '']) => who.split(', ').map((label) => ({ label, base })))
  const base = parts.length ? lineOf(label, parts)!.base : text
  return base.replace(/ Oval Base$/i, '').trim()
}
