// `npx tsx tools/benchmarks/collection.ts`: measures taps on the page that adds models to a shelf, with 300 entries in
// the collection, on a processor that is 4 times slower. Run it on the built app (`node tools/workshop/buildWeb.mjs
// --test`).
import { collectionOf, owned } from '../../src/collection/testing'
import { getFactionData } from '../../src/w40k/data/registry'
import { benchmarkPageActions, storedList, timeTap } from './taps'

const entries = ['space-marines', 'orks', 'tyranids', 'necrons', 'aeldari', 'chaos-space-marines'].flatMap(
  (factionId) =>
    getFactionData('11e', factionId)!.units.map(({ id, name }) =>
      owned(id, 10, { factionId, name, hobby: { painted: 4, built: 3 } }),
    ),
)
const collection = JSON.stringify(collectionOf(...entries.slice(0, 300)))
const total = '//*[@data-testid="shelf-total"]'

void benchmarkPageActions(
  storedList((units) => units.slice(0, 1)),
  (page) => page.getByTestId('shelf-total'),
  async ({ page, note }) => {
    const models = await page.getByTestId('shelf-total').locator('div').first().innerText()
    const more = page.getByRole('button', { name: 'One more' }).first()
    const done = `count(${total}) > 0 and not(${total}/*[.="${models}"])`
    note('one more', await timeTap(page, done, more))
    const wish = page.getByRole('button', { name: /wishlist$/ }).first()
    const wished = 'count(//*[starts-with(text(), "Wished ×") or starts-with(text(), "WISHED ×")]) > 0'
    note('wish', await timeTap(page, wished, wish))
  },
  { path: '/collection/add?faction=space-marines', texts: { 'quorvel.collection.v1:anon': collection } },
)
