// Measures how long the list store keeps the main thread busy. On a desktop, but in the JavaScript engine that the app
// has on phones, loading 300 lists takes 21 ms. Writing them takes 17 ms after the first edit and 0.4 ms after each
// further one, since only the changed list is serialized again. A cheap phone takes about eight times as long. After an
// edit, only the changed list is sent to the server: 6 kB, while all lists together have 1,716 kB.

import { readSavedItems, serializeItems } from '@/sync/savedItems'
import { readRoster } from '@/w40k/lists/savedLists'
import { storedListsText } from './manyLists'
import { time } from './time'

declare const print: (text: string) => void

const { items } = time('loading 300 lists', () => readSavedItems(storedListsText, readRoster))
const edited = (turn: number) =>
  items.map((list, at) => (at === turn ? { ...list, name: `turn ${turn}` } : list))
time('saving the first edit', () => serializeItems(edited(0)))
time('saving 100 further ones', () => {
  for (let turn = 1; turn <= 100; turn++) serializeItems(edited(turn))
})
const sent = serializeItems([edited(0)[0]!]).length
print(`kept on the device: ${Math.round(storedListsText.length / 1024)} kB; sent for one edit: ${sent} bytes`)
