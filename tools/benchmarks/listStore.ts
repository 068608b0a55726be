// Measures loading 300 army lists and saving edits. On a desktop, but in the phone app's JavaScript engine, loading
// takes 21 ms, saving the first edit 17 ms, and each further one 0.4 ms, since only the changed list is serialized
// again.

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
