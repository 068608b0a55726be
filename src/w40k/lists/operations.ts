/*
 * Builds the actions that change stored lists, on top of a list store that is passed in. Edits to
 * a list's content mostly pair the store's edit with a function that takes a roster and returns
 * the next one. Changes that a locked list also accepts, and recounts that are not synced, go
 * through replace, while change updates the collection itself and which list is active in each
 * edition. Events are emitted only after the store has taken the change, so listeners find the new
 * state there.
 */
import { withFields } from '@/basics/fields'
import type { GameResult } from '@/basics/gameResult'
import { genId } from '@/basics/ids'
import type { Registration } from '@/events/registrations'
import { copyName } from '@/lists/listNames'
import { isLocked } from '@/lists/locks'
import { takesTheSeat } from '@/lists/newListsActive'
import { stampEdit } from '@/lists/stamps'
import type { DispositionChange } from '@/w40k/data/missions'
import type { Detachment } from '@/w40k/data/records'
import { listsOf, rosterEdition } from '@/w40k/data/registry'
import { isCrusadeForce, withCardsOfForce } from './crusade/records'
import { correctResultsTx, withoutLostUnits } from './crusade/settle'
import { emitRosterEvent } from './events'
import { setColourTx, setFolderTx } from './folders'
import { PATROL, patrolRosterTx, rosterPatrol } from './formats/patrolLists'
import { PATROL_TYPE, patrolById } from './formats/patrols'
import type { ListStore } from './listStore'
import { defaultDp } from './loadout/points'
import type { Roster } from './records'
import { applySubmissions, isSubmitted } from './submittedLists'
import * as tx from './transactions'
import { moveUnitTx, setMyOrderTx } from './unitOrder'

/**
 * The four picked fields are required. Any other roster field may be given too and then wins over
 * the defaults in createRoster.
 */
export type NewList = Pick<Roster, 'name' | 'factionId' | 'factionName' | 'pointsLimit'> & Partial<Roster>

type UnitChange<Args extends unknown[]> = (roster: Roster, uid: string, ...args: Args) => Roster

/**
 * Everything that a player can do with lists. Operations that return a boolean return false if the change isn't
 * allowed.
 */
export function createListOperations(store: ListStore) {
  const { data, get, change, replace, edit, undo } = store

  // Makes an operation that stores the value exactly as given, unlike setFlag, which never stores
  // false.
  const setField =
    <F extends keyof Roster>(field: F) =>
    (id: string, value: Roster[F]) =>
      edit(id, (roster) => withFields<Roster>(roster, { [field]: value }))

  // A flag that is off is stored as undefined, so a list where it was switched off looks like one
  // where it was never on.
  const setFlag = (field: 'openPlay' | 'tournament') => (id: string, on: boolean) =>
    edit(id, (roster) => withFields<Roster>(roster, { [field]: on || undefined }))

  // Turns a function on a roster and a unit into an operation that takes the list's id instead.
  // The operation returns what edit returns.
  const changeUnit =
    <Args extends unknown[]>(next: UnitChange<Args>) =>
    (id: string, uid: string, ...args: Args) =>
      edit(id, (roster) => next(roster, uid, ...args))

  // Required makes the caller pass every field named in the type argument, so that a new size
  // can't be stored without its points, for example.
  const setUnitFields = <Field extends keyof tx.UnitFields>() =>
    changeUnit((roster, uid, fields: Required<Pick<tx.UnitFields, Field>>) =>
      tx.updateUnitTx(roster, uid, fields),
    )

  const unitOf = (id: string, uid: string) => get(id)?.units.find((unit) => unit.uid === uid)

  /**
   * Stores a list with a change that every device works out by itself, such as recounted Crusade results. The change
   * can't be undone and isn't synced.
   */
  function settle(before: Roster, after: Roster): void {
    // The undo history is pointed from the old record to the new one, so that the two stay
    // connected although no step is added. The replacement ignores the record it is given, so
    // "after" must be built from the current one, or a change made in between would be lost.
    undo.repoint(before.id, before, after)
    replace(before.id, () => after)
  }

  function addList(roster: Roster): void {
    const { items, extras: active } = data.getState()
    // Each edition has its own active list, so a new list never displaces that of another edition.
    const seat = rosterEdition(roster)
    // The callback lets an active id whose list no longer exists be told from one that is still in
    // use.
    const seated = takesTheSeat(active[seat], (id) => get(id) !== undefined)
    change({ items: [roster, ...items], extras: seated ? { ...active, [seat]: roster.id } : active })
  }

  return {
    ackAnonRosters: () => change({ adopted: 0 }),
    ackRostersSetApart: () => change({ setApart: [] }),
    adoptAnonRosters: () => void store.answerOffer(true),
    declineAnonRosters: () => void store.answerOffer(false),

    getRoster: get,
    setActiveRoster(id: string) {
      const roster = get(id)
      // An unknown id is ignored, and the active lists of other editions are carried over.
      if (roster) change({ extras: { ...data.getState().extras, [rosterEdition(roster)]: id } })
    },

    createRoster({ gameType, patrolId, ...fields }: NewList): string {
      const now = new Date().toISOString()
      // Game type and patrol are kept out of these fields, because they need more than being
      // stored: the steps below build the patrol's list or set the limit for the game type. The
      // defaults come before the spread, so a given dpLimit, for example, replaces the one derived
      // from the points limit.
      const plain: Roster = {
        id: genId(),
        units: [],
        detachmentNames: [],
        dpLimit: defaultDp(fields.pointsLimit),
        createdAt: now,
        updatedAt: now,
        ...fields,
      }
      const box = gameType === PATROL_TYPE ? patrolById(PATROL.edition, patrolId) : undefined
      let roster = plain
      if (box) roster = patrolRosterTx(plain, box, genId)
      else if (gameType && gameType !== PATROL_TYPE)
        roster = tx.setPointsLimitTx(plain, plain.pointsLimit, gameType)
      addList(roster)
      emitRosterEvent({ type: 'created', roster })
      return roster.id
    },

    importRoster(imported: Roster): string {
      // Two lists with the same id would be taken for two versions of one list.
      const roster = get(imported.id) ? { ...imported, id: genId() } : imported
      addList(roster)
      emitRosterEvent({ type: 'imported', roster })
      return roster.id
    },

    duplicateRoster(id: string): string | undefined {
      const from = get(id)
      if (!from) return undefined
      // Only names in the same edition are handed to copyName, so lists of other editions have no
      // influence on the copy's name.
      const names = listsOf(data.getState().items, rosterEdition(from)).map(({ name }) => name)
      const to = tx.duplicateRosterTx(from, { id: genId(), name: copyName(from.name, names) }, genId)
      addList(to)
      emitRosterEvent({ type: 'duplicated', from, to })
      return to.id
    },

    deleteRoster(id: string): boolean {
      const roster = get(id)
      if (!roster || isLocked(roster) || isSubmitted(roster)) return false
      store.remove(roster)
      // The event carries the whole record, since the list can no longer be looked up by its id.
      emitRosterEvent({ type: 'deleted', roster })
      return true
    },

    undoRoster: (id: string) => store.step(id, 'undo'),
    redoRoster: (id: string) => store.step(id, 'redo'),
    canUndoRoster: (id: string) => undo.canUndo(get(id)),
    canRedoRoster: (id: string) => undo.canRedo(get(id)),

    // These changes are allowed on a locked list too.
    setRosterLocked: store.lock,
    setRosterFolder: (id: string, folder?: string | null) =>
      replace(id, (roster, time) => setFolderTx(roster, folder, time)),
    setRosterColour: (id: string, colour?: string | null) =>
      replace(id, (roster, time) => setColourTx(roster, colour, time)),
    updateCrusade(id: string, next: (roster: Roster) => Roster) {
      // Older undo steps hold the list from before this change to the Crusade and would take it
      // back, so they are dropped first.
      undo.forget(id)
      replace(id, (roster, time) => stampEdit(next(roster), time))
    },
    syncSubmissions(registrations: readonly Registration[], events?: readonly string[]) {
      store.changeAfterPull((lists) =>
        applySubmissions(lists, registrations, { time: new Date().toISOString(), events }),
      )
    },
    /** Updates the list's Force Disposition to match its detachments, without an undo step. */
    settleDisposition(id: string, settled: DispositionChange) {
      const before = get(id)
      // A locked list keeps its stored disposition, even if it no longer matches the detachments.
      if (before && !isLocked(before)) settle(before, withFields(before, settled))
    },
    /** Gives mustered armies the Crusade cards and losses of their force, except for the army that is in battle. */
    settleCrusadeCards(inBattle: string | null) {
      for (const army of data.getState().items) {
        // Armies without a force and the army in battle get no force here and are skipped by the
        // next line, as is a list that is itself a force.
        const force = army.crusadeArmyOf && army.id !== inBattle ? get(army.crusadeArmyOf) : undefined
        if (!isCrusadeForce(force) || isCrusadeForce(army)) continue
        // A submitted army keeps its lost units, because its content has been handed in; it still
        // receives the cards.
        const left = isSubmitted(army) ? army : withoutLostUnits(force, army)
        settle(army, withCardsOfForce(force, left))
      }
    },
    /** Recounts a force's results from the battle log. Returns the force if its results have changed. */
    settleCrusadeResults(id: string, resultOf: (battleId: string) => GameResult | undefined) {
      const before = get(id)
      const after = before && correctResultsTx(before, resultOf)
      // An unchanged result is recognised by identity, so correctResultsTx has to return the same
      // record if there is nothing to correct.
      if (!after || after === before) return undefined
      settle(before, after)
      return after
    },

    renameRoster: setField('name'),
    // Notes of nothing but spaces are stored as undefined.
    setNotes: (id: string, notes: string) =>
      edit(id, (roster) => withFields(roster, { notes: notes.trim() || undefined })),
    // A choice made by the player clears the automatic mark, because the parameter defaults to
    // false. An empty disposition clears both fields.
    setDisposition: (id: string, disposition: string | undefined, automatic = false) =>
      edit(id, (roster) =>
        withFields(roster, {
          disposition: disposition || undefined,
          dispositionAuto: (disposition && automatic) || undefined,
        }),
      ),
    setBattleReady: setField('battleReady'),
    setTournament: setFlag('tournament'),
    setOpenPlay: setFlag('openPlay'),
    toggleDetachment: (id: string, name: string, offered: readonly Detachment[]) =>
      edit(id, (roster) => tx.toggleDetachmentTx(roster, name, offered)),
    setPointsLimit: (id: string, points: number, gameType?: Roster['gameType']) =>
      edit(id, (roster) => tx.setPointsLimitTx(roster, points, gameType)),
    rebuildPatrol: (id: string) =>
      edit(id, (roster) => {
        // A list that belongs to no patrol box is returned as it is.
        const box = rosterPatrol(roster)
        return box ? patrolRosterTx(roster, box, genId) : roster
      }),
    setMyOrder: (id: string, on: boolean) => edit(id, (roster, time) => setMyOrderTx(roster, on, time)),

    addUnit: (id: string, fields: tx.UnitFields) =>
      edit(id, (roster) => tx.addUnitTx(roster, fields, genId())),
    removeUnit(id: string, uid: string) {
      // List and unit are read before the edit, because the unit can't be found afterwards. The
      // event therefore carries the list that still contains it.
      const roster = get(id)
      const unit = unitOf(id, uid)
      const done = edit(id, (list) => tx.removeUnitTx(list, uid))
      if (done && roster && unit) emitRosterEvent({ type: 'unit-removed', roster, unit })
      return done
    },
    duplicateUnit: (id: string, uid: string) =>
      edit(id, (roster) => tx.duplicateUnitTx(roster, uid, genId())),
    arrangeUnit: (id: string, uid: string, place: number) =>
      edit(id, (roster, time) => moveUnitTx(roster, { uid, place }, time)),
    updateUnit(id: string, uid: string, fields: Partial<tx.UnitFields>) {
      const from = unitOf(id, uid)
      const done = edit(id, (roster) => tx.updateUnitTx(roster, uid, fields))
      // Read again after the edit, so this event carries the updated list, unlike the one for a
      // removed unit. It is emitted only if the unit now has another datasheet id; changes to
      // size, points or weapons alone don't count as a rebuild.
      const [roster, to] = [get(id), unitOf(id, uid)]
      if (roster && from && to && to.unitId !== from.unitId)
        emitRosterEvent({ type: 'unit-rebuilt', roster, from, to })
      return done
    },
    setUnitAttachment: changeUnit(tx.setUnitAttachmentTx),
    setWarlord: changeUnit(tx.setWarlordTx),
    setCharacterUpgrade: changeUnit(tx.setCharacterUpgradeTx),
    setKeywordChoice: changeUnit(tx.setKeywordChoiceTx),
    setUnitEnhancement: changeUnit(tx.setUnitEnhancementTx),
    toggleUnitWargear: changeUnit(tx.toggleUnitWargearTx),
    setUnitTier: setUnitFields<'tierIndex' | 'points'>(),
    setUnitUpgrade: changeUnit(tx.setUnitUpgradeTx),
    setUnitComp: setUnitFields<'comp' | 'wargearPoints'>(),
    setUnitTierAndComp: setUnitFields<'tierIndex' | 'points' | 'comp' | 'wargearPoints'>(),
  }
}

export type ListOperations = ReturnType<typeof createListOperations>
