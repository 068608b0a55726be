/** Topics by which the rules on older and newer cards are compared. */
const TOPICS: readonly RegExp[] = [
  /\bhit roll/i,
  /\bwound roll/i,
  /\bcharges?\b/i,
  /\badvance/i,
  /\bfalls? back|\bfell back|\bfall-back/i,
  /\bmortal wound/i,
  /feel no pain/i,
  /invulnerable|\bInSv\b/i,
  /objective control|\bOC\b/i,
  /objective marker/i,
  /\bstrength (?:and|char)|and strength|[+-]\d+ S\b|\band S\b/i,
  /\battacks (?:and|char)|and attacks char|[+-]\d+ A\b|\band A\b|additional attack/i,
  /armour penetration|\bAP\b/i,
  /toughness|[+-]\d+ T\b/i,
  /\bmove char|[+-]\d+" M\b/i,
  /leadership|\bLd\b/i,
  /damage (?:char|roll)|and damage|[+-]\d+ D\b/i,
  /wounds char|[+-]\d+ W\b/i,
  /lone operative/i,
  /ballistic skill|weapon skill|\b[BW]S\b/i,
  /\bsav(?:e|ing) (?:roll|throw|char)|[+-]\d+ Sv\b/i,
  /\bCP\b|command point/i,
  /stratagem/i,
  /reserves|deep strike|set (?:it|them|up|back)|redeploy|ingress/i,
  /\bcover\b/i,
  /\bhidden\b|\bvisible|\bsmoke\b|\bstealth\b|targeted|target of/i,
  /heal|regain|lost wound|return/i,
  /destroyed/i,
  /fights? first|select(?:ed)? to fight|eligible to fight|pile|consolidat/i,
  /\b(?:dis)?embark/i,
  /sustained hits/i,
  /lethal hits/i,
  /devastating wounds/i,
  /critical/i,
  /precision/i,
  /lance\b/i,
  /battle-?shock/i,
  /warlord/i,
  /scouts|infiltrat/i,
  /surge|normal move|move (?:of )?up to|move through/i,
  /damaged|wounds remaining/i,
  /\bkeyword/i,
  /\bmodifiers?\b|ignore/i,
  /\btest\b|desperate|hazard/i,
]

const topicsOf = (text: string) => new Set(TOPICS.filter((matter) => matter.test(text)))

/**
 * Whether two wordings surely describe different rules. Newer cards reword most rules, so only those with no topic in
 * common count.
 */
export function areDifferentRules(one: string, other: string): boolean {
  const [a, b] = [topicsOf(one), topicsOf(other)]
  return a.size > 0 && b.size > 0 && ![...a].some((matter) => b.has(matter))
}
