import type { createChannels } from '@/battle/testing/channels'
import type { Roster } from '@/w40k/lists/records'
import { createPhone, type Wait } from '../link/testing'
import { battleFromSetup } from '../setup/begin'
import type { SetupChoices } from '../setup/choices'
import { createSetupStore, type Surroundings } from '../setup/setupStore'
import { clearSetupDraft, type SetupDraft, setSetupDraft } from '../store/setupDraft'
import { createLinkedSetup } from './linkedSetup'

/** A phone with its battle setup open, at a table with others. For tests that run on false time. */
export async function createSetupPhone(
  channels: ReturnType<typeof createChannels>,
  list: Roster | undefined,
  wait: Wait,
  myName?: string,
) {
  const phone = await createPhone(channels, list ? [list] : [], wait)
  let lists = list ? [list] : []
  let begun = 0
  let clock = '2026-03-01T10:00:00.000Z'

  function open(draft?: SetupDraft) {
    // All phones of a test share what a real one stores for itself.
    clearSetupDraft()
    if (draft) setSetupDraft(draft)
    const around = (): Surroundings => ({
      battle: phone.store.data.getState().session,
      lists: { active: lists[0] ?? null, getRoster: (id) => lists.find((one) => one.id === id) },
      myName,
      usual: { tracking: 'automatic', battlePoints: false, manualDraws: false, oppManualDraws: false },
    })
    const setup = createSetupStore(around())
    const linked = createLinkedSetup(setup, phone.client, () => {
      const session = battleFromSetup(setup.data.getState(), clock)
      if (!session || phone.store.data.getState().session) return
      begun += 1
      phone.store.startSession(session)
      setup.surround(around())
    })
    const stop = linked.start()
    const setList = (next: Roster | undefined) => {
      lists = next ? [next] : []
      phone.setLists(lists)
      setup.surround(around())
    }
    return { setup, linked, stop, setList }
  }
  let opened = open()
  function openAnew(): void {
    const { linkedCode, doubles, myRoomTeam, soloTeam, army, opponentArmy } =
      opened.setup.data.getState().choices
    opened.stop()
    opened = open({ linkedCode, doubles, myRoomTeam, soloTeam, army, opponentArmy })
  }
  // A round's page without a battle leads to a new setup, before anything else hears of it.
  phone.store.data.subscribe((now, before) => {
    if (before.session && !now.session) openAnew()
  })

  return {
    phone,
    get linked() {
      return opened.linked
    },
    get room() {
      return opened.linked.room.data.getState()
    },
    get beginning() {
      return opened.linked.beginnings.data.getState()
    },
    get setup() {
      return opened.setup.data.getState()
    },
    get choices(): SetupChoices {
      return opened.setup.data.getState().choices
    },
    get session() {
      return phone.store.data.getState().session
    },
    get begun() {
      return begun
    },
    choose: (choices: Partial<SetupChoices>) => opened.setup.change(choices),
    setList: (next: Roster | undefined) => opened.setList(next),
    /** What the phone takes for the time at which its battle begins. */
    setClock(time: string): void {
      clock = time
    },
    /** The app ends without a word, and is opened again with what it has stored of the setup. */
    restart(): void {
      channels.drop(phone.client)
      openAnew()
    },
    stop(): void {
      opened.stop()
      phone.stop()
    },
  }
}
