import { createChannels } from '@/battle/testing/channels'
import type { Roster } from '@/w40k/lists/records'
import { createPhone, type Wait } from '../link/testing'
import { battleFromSetup } from '../setup/begin'
import type { SetupChoices } from '../setup/choices'
import { createSetupStore, type SetupInputs } from '../setup/setupStore'
import { clearSetupDraft, type SetupDraft, setSetupDraft } from '../store/setupDraft'
import { myList } from '../testing'
import { createLinkedSetup } from './linkedSetup'

/** A phone with its battle setup open, at a table with others. For tests with fake timers. */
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
    // In a test, all phones share one storage for the setup draft.
    clearSetupDraft()
    if (draft) setSetupDraft(draft)
    const around = (): SetupInputs => ({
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
    const stopLink = linked.start()
    let letGo = () => {}
    // Stands in for the page that shows the proposal.
    const stopShowing = linked.beginnings.data.subscribe(({ incoming }, before) => {
      if (incoming === before.incoming) return
      letGo()
      letGo = linked.beginnings.holdIncoming()
    })
    const stop = () => {
      letGo()
      stopShowing()
      stopLink()
    }
    const setList = (next: Roster | undefined) => {
      lists = next ? [next] : []
      phone.setLists(lists)
      setup.surround(around())
    }
    return { setup, linked, stop, setList }
  }
  let opened = open()
  function openAnew(): void {
    const { linkedCode, doubles, myRoomTeam, soloTeam, army, ...others } =
      opened.setup.data.getState().choices
    const { opponentArmy, myPartnerArmy, opponentPartnerArmy } = others
    const armies = { army, opponentArmy, myPartnerArmy, opponentPartnerArmy }
    opened.stop()
    opened = open({ linkedCode, doubles, myRoomTeam, soloTeam, ...armies })
  }
  // As in the app, a new setup opens as soon as the battle is gone.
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
    /** Sets the time at which this phone will say that its battle began. */
    setClock(time: string): void {
      clock = time
    },
    /** Kills the app, and opens it again with what it has stored of the setup. */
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

export type SetupPhone = Awaited<ReturnType<typeof createSetupPhone>>

export const armyListWithId = (id: string, factionId = 'orks', more: Partial<Roster> = {}): Roster => ({
  ...myList(factionId, [{ name: factionId === 'orks' ? 'Boyz' : 'Custodian Guard' }]),
  id,
  name: `${id}’s list`,
  ...more,
})

/** Ana has created a room, and Bo has typed its code. */
export async function createTwoPhones(wait: Wait, anas: Roster | undefined = armyListWithId('Ana')) {
  const channels = createChannels()
  const ana = await createSetupPhone(channels, anas, wait, 'Ana')
  const bo = await createSetupPhone(channels, armyListWithId('Bo', 'adeptus-custodes'), wait, 'Bo')
  const code = ana.linked.room.create()
  await wait(30_000)
  bo.linked.room.join(`  ${code.toLowerCase()} `)
  await wait(10)
  return { channels, ana, bo, code }
}

/** Four phones set to doubles. Ana has created a room, and nobody has joined yet. */
export async function createFourPhones(wait: Wait) {
  const channels = createChannels()
  const sit = async (name: string, factionId: string) => {
    const phone = await createSetupPhone(channels, armyListWithId(name, factionId), wait, name)
    phone.choose({ doubles: true })
    return phone
  }
  const ana = await sit('Ana', 'orks')
  const ash = await sit('Ash', 'orks')
  const bo = await sit('Bo', 'adeptus-custodes')
  const bea = await sit('Bea', 'adeptus-custodes')
  const code = ana.linked.room.create()
  await wait(20)
  return { channels, ana, ash, bo, bea, code }
}
