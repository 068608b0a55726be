import type { TerrainLayout } from './records'

/**
 * The layouts as JSON texts, by id: the codes of the two dispositions and the variant, "TH-PF-A". Each layout is parsed
 * only when it is first needed, since parsing all of them would delay the first board.
 */
type LayoutTexts = Readonly<Record<string, string>>

const matchupTexts = (): LayoutTexts => require('./data/layouts.json')
const patrolTexts = (): LayoutTexts => require('./data/patrolLayouts.json')

const read = new Map<string, TerrainLayout>()

function layoutFrom(texts: LayoutTexts, id: string): TerrainLayout {
  let layout = read.get(id)
  if (!layout) {
    layout = JSON.parse(texts[id]!) as TerrainLayout
    read.set(id, layout)
  }
  return layout
}

/** Ids of the layouts for all pairs of dispositions, in stored order. */
export const terrainLayoutIds = (): string[] => Object.keys(matchupTexts())

export function terrainLayouts(ids: readonly string[] = terrainLayoutIds()): TerrainLayout[] {
  const texts = matchupTexts()
  return ids.map((id) => layoutFrom(texts, id))
}

/** The battlefields of Combat Patrol. */
export function patrolLayouts(): TerrainLayout[] {
  const texts = patrolTexts()
  return Object.keys(texts).map((id) => layoutFrom(texts, id))
}
