import { deflateSync, strToU8 } from 'fflate'
import { fromBase64, toBase64 } from '@/basics/base64'
import { exhaustiveRecord, withFields } from '@/basics/fields'
import { randomText } from '@/basics/ids'
import { inflateText } from '@/basics/inflate'
import { asRecord, asText, asTexts, asTrue, asWholeNumber, type UnknownRecord } from '@/basics/readers'
import { webService } from '@/platform/webService'
import { canonDisposition } from '@/w40k/data/missions'
import type { EditionId } from '@/w40k/data/records'
import { getFactionData, getUnit, pricingFor, rosterEdition } from '@/w40k/data/registry'
import { isCrucibleId } from './formats/crucibleIds'
import { isKotc, KOTC } from './formats/kotc'
import { isPatrol, PATROL, patrolRosterTx } from './formats/patrolLists'
import { PATROL_TYPE, patrolById } from './formats/patrols'
import { defaultTier } from './loadout/initialLoadout'
import { defaultDp } from './loadout/points'
import { migrateRosterToBook } from './migrateRoster'
import { editionRules } from './playRules'
import { asEdition, asModelNames, asUnitComp } from './readers'
import type { Roster, RosterUnit, UnitComp } from './records'

const PREFIX = 'QVR1'
export const MAX_SHARE_JSON_BYTES = 524288
/** More than any game needs; a huge code would only keep the phone busy. */
const MAX_UNITS = 500
export const LIST_LINK_BASE = `${webService}/builder/#/pretty?c=`

/** A list as stored in its share code, with the shortest possible keys. */
export interface CompactList {
  n?: string
  f: string
  e?: EditionId
  l?: number
  d?: string[]
  di?: string
  br?: 0 | 1
  op?: 1
  g?: 'kotc' | 'cp'
  p?: string
  u: CompactUnit[]
}

export interface CompactUnit {
  i: string
  t: number
  af?: string
  en?: string
  ep?: number
  ed?: string
  ug?: string
  up?: number
  w?: number
  c?: UnitComp
  wg?: { n: string; p: number }[]
  /** Index of the unit that this one is attached to. */
  at?: number
  wl?: 1
  kc?: string
  ch?: 1
  nk?: string
  mn?: Record<string, string[]>
  sp?: 1
}

const flag = (on: boolean | undefined): 1 | undefined => (on ? 1 : undefined)

function toCompact(roster: Roster): CompactList {
  const places = new Map(roster.units.map((unit, place) => [unit.uid, place]))
  const compactUnit = (unit: RosterUnit) =>
    exhaustiveRecord<CompactUnit>({
      i: unit.unitId,
      t: unit.tierIndex,
      af: unit.alliedFactionId || undefined,
      en: unit.enhancementName || undefined,
      ep: unit.enhancementName ? unit.enhancementPoints : undefined,
      ed: (unit.enhancementName && unit.enhancementDetachment) || undefined,
      ug: unit.upgradeName || undefined,
      up: unit.upgradeName ? unit.upgradePoints : undefined,
      w: unit.wargearPoints || undefined,
      c: unit.comp,
      wg: unit.wargear?.length ? unit.wargear.map(({ name, points }) => ({ n: name, p: points })) : undefined,
      at: unit.attachedToUid ? places.get(unit.attachedToUid) : undefined,
      wl: flag(unit.warlord),
      kc: unit.keywordChoice || undefined,
      ch: flag(unit.characterUpgrade),
      nk: unit.nickname || undefined,
      mn: unit.modelNames && Object.keys(unit.modelNames).length ? unit.modelNames : undefined,
      sp: flag(unit.split),
    })
  return exhaustiveRecord<CompactList>({
    n: roster.name,
    f: roster.factionId,
    e: roster.edition,
    l: roster.pointsLimit,
    d: roster.detachmentNames,
    di: roster.disposition || undefined,
    br: roster.battleReady == null ? undefined : roster.battleReady ? 1 : 0,
    op: flag(roster.openPlay),
    g: isKotc(roster) ? 'kotc' : isPatrol(roster) ? 'cp' : undefined,
    p: isPatrol(roster) ? roster.patrolId : undefined,
    u: roster.units.map(compactUnit),
  })
}

export const encodeRosterShare = (roster: Roster): string =>
  PREFIX + toBase64(deflateSync(strToU8(JSON.stringify(toCompact(roster))), { level: 9 }))

export const listLinkUrl = (roster: Roster): string =>
  LIST_LINK_BASE + encodeURIComponent(encodeRosterShare(roster))

/** The list in a share code, with every field checked; null for any other text. */
export function decodeRosterShare(text: string): CompactList | null {
  if (!text.startsWith(PREFIX)) return null
  try {
    const json = inflateText(fromBase64(text.slice(PREFIX.length)), MAX_SHARE_JSON_BYTES)
    return json ? checkedList(JSON.parse(json)) : null
  } catch {
    return null
  }
}

function checkedList(value: unknown): CompactList | null {
  const list = asRecord(value)
  if (!list || typeof list.f !== 'string' || !Array.isArray(list.u) || list.u.length > MAX_UNITS) return null
  const units = list.u.map((unit) => checkedUnit(asRecord(unit) ?? {}))
  const warlord = units.find((unit) => unit.wl)
  return exhaustiveRecord<CompactList>({
    f: list.f,
    u: units.map((unit) => (unit.wl && unit !== warlord ? withFields(unit, { wl: undefined }) : unit)),
    n: asText(list.n),
    e: asEdition(list.e),
    l: asWholeNumber(list.l) || undefined,
    d: asTexts(list.d),
    di: asText(list.di),
    br: list.br === 0 || list.br === false ? 0 : flag(asTrue(list.br)),
    op: flag(asTrue(list.op)),
    g: list.g === 'kotc' || list.g === 'cp' ? list.g : undefined,
    p: asText(list.p),
  })
}

/** Drops fields of the wrong type. Never drop the unit itself here: attachments refer to units by index. */
const checkedUnit = (unit: UnknownRecord): CompactUnit =>
  exhaustiveRecord<CompactUnit>({
    i: asText(unit.i) ?? '',
    t: asWholeNumber(unit.t) ?? 0,
    af: asText(unit.af),
    en: asText(unit.en),
    ep: asWholeNumber(unit.ep),
    ed: asText(unit.ed),
    ug: asText(unit.ug),
    up: asWholeNumber(unit.up),
    w: asWholeNumber(unit.w),
    c: asUnitComp(unit.c),
    wg: checkedWargear(unit.wg),
    at: asWholeNumber(unit.at),
    wl: flag(asTrue(unit.wl)),
    kc: asText(unit.kc),
    ch: flag(asTrue(unit.ch)),
    nk: asText(unit.nk),
    mn: asModelNames(unit.mn),
    sp: flag(asTrue(unit.sp)),
  })

function checkedWargear(value: unknown): CompactUnit['wg'] {
  if (!Array.isArray(value)) return undefined
  const items = value.flatMap((entry) => {
    const item = asRecord(entry)
    const name = asText(item?.n)
    return name ? [{ n: name, p: asWholeNumber(item?.p) ?? 0 }] : []
  })
  return items.length ? items : undefined
}

export const shareEditionOf = ({ e }: Pick<CompactList, 'e'>): EditionId => rosterEdition({ edition: e })

/** `offered` tells whether the app has the data of that edition. */
export const otherEditionCodeMessage = (edition: EditionId, offered: boolean): string =>
  editionRules(edition).findings.codeElsewhere(offered)

let uidsMade = 0
const genUid = (): string => `qr-${Date.now().toString(36)}-${(uidsMade++).toString(36)}`

/** Converts a unit from a share code to the form in which lists store it; undefined if its datasheet is unknown. */
function unitOfCode(code: CompactList, unit: CompactUnit, uid: string): RosterUnit | undefined {
  const datasheet = getUnit(shareEditionOf(code), unit.af ?? code.f, unit.i)
  if (!datasheet) return undefined
  const allied = Boolean(unit.af)
  const size = pricingFor(datasheet, allied)?.[unit.t]
  const { index, points } = size ? { index: unit.t, points: size.points } : defaultTier(datasheet, allied)
  return withFields<RosterUnit>({
    uid,
    unitId: isCrucibleId(unit.i) ? unit.i : datasheet.id,
    name: datasheet.name,
    tierIndex: index,
    points,
    alliedFactionId: unit.af,
    ...(unit.en && {
      enhancementName: unit.en,
      enhancementPoints: unit.ep || undefined,
      enhancementDetachment: unit.ed,
    }),
    ...(unit.ug && { upgradeName: unit.ug, upgradePoints: unit.up || undefined }),
    wargearPoints: unit.w || undefined,
    comp: unit.c,
    wargear: unit.wg?.map(({ n, p }) => ({ name: n, points: p })),
    warlord: unit.wl && true,
    keywordChoice: unit.kc,
    characterUpgrade: unit.ch && true,
    nickname: unit.nk,
    modelNames: unit.mn,
    split: unit.sp && true,
  })
}

/** The units under new uids, attached as in the code. */
function unitsOfCode(code: CompactList): RosterUnit[] {
  const units = code.u.map((unit) => unitOfCode(code, unit, genUid()))
  return units.flatMap((unit, place) => {
    const { at } = code.u[place]!
    const target = at === undefined || leadsBack(code.u, place) ? undefined : units[at]
    return unit ? [target ? { ...unit, attachedToUid: target.uid } : unit] : []
  })
}

/** A new list from a code. */
export function compactToRoster(code: CompactList): Roster {
  const edition = shareEditionOf(code)
  const now = new Date().toISOString()
  const patrol = code.g === 'cp' ? patrolById(edition, code.p) : undefined
  const kotc = isKotc({ edition, gameType: code.g === 'kotc' ? code.g : undefined })
  const pointsLimit = patrol ? PATROL.points : kotc ? KOTC.points : (code.l ?? 2000)
  const roster = withFields<Roster>(
    {
      id: `qr-${Date.now().toString(36)}-${randomText(5)}`,
      name: code.n ?? 'Imported list',
      edition,
      factionId: code.f,
      factionName: getFactionData(edition, code.f)?.name ?? code.f,
      detachmentNames: code.d ?? [],
      dpLimit: defaultDp(pointsLimit),
      pointsLimit,
      units: unitsOfCode(code),
      createdAt: now,
      updatedAt: now,
    },
    {
      battleReady: code.br === undefined ? undefined : code.br === 1,
      openPlay: code.op && true,
      ...(patrol
        ? { gameType: PATROL_TYPE, patrolId: patrol.id }
        : {
            gameType: kotc ? 'kotc' : undefined,
            disposition: canonDisposition(code.di) ?? code.di,
          }),
    },
  )
  return patrol ? patrolRosterTx(roster, patrol, genUid) : migrateRosterToBook(roster)
}

/** Whether the chain of attachments that starts at a unit comes back to it. */
function leadsBack(units: readonly CompactUnit[], start: number): boolean {
  let at = units[start]?.at
  for (let step = 0; at !== undefined && step < units.length; step++) {
    if (at === start) return true
    at = units[at]?.at
  }
  return false
}
