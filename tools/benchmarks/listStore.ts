// What the list store does on the thread of the screen, in the phone's engine on a desktop (a cheap phone takes some
// eight times as long): loading 300 lists 21 ms; writing them out after the first edit 17 ms, after each further one
// 0.4 ms, since only the changed list is written anew. One edit sends 6 of the 1,716 kB.
import { readSavedShelf, savedText } from '@/w40k/lists/savedLists'
import { storedText } from './manyLists'

declare const print: (text: string) => void

function time<T>(title: string, work: () => T): T {
  const before = Date.now()
  const result = work()
  print(`${title}: ${Date.now() - before} ms`)
  return result
}

const { rosters } = time('loading 300 lists', () => readSavedShelf(storedText))
const edited = (turn: number) =>
  rosters.map((roster, at) => (at === turn ? { ...roster, name: `turn ${turn}` } : roster))
time('saving the first edit', () => savedText(edited(0)))
time('saving 100 further ones', () => {
  for (let turn = 1; turn <= 100; turn++) savedText(edited(turn))
})
const sent = savedText([edited(0)[0]!]).length
print(`kept on the device: ${Math.round(storedText.length / 1024)} kB; sent for one edit: ${sent} bytes`)
