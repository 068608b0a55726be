/*
 * Checks that army lists from several tools, share codes, short links and files all become lists
 * in the app. One table of units is written out in each tool's format, so every format is held to
 * the same number of matched units. The helpers cover the common path: open the import page,
 * paste, create, and then check the editor both before and after a restart. The remaining tests
 * take on awkward input, such as text pasted over other text, unknown wargear, a cut-off file and
 * a double click.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { FIRST_START_DONE, restart, startServerAndBrowser } from './harness'

const product = startServerAndBrowser()

/**
 * A tuple lets each format below take just the parts it writes; some leave out the number of
 * models and one leaves out the gear.
 */
type Unit = readonly [name: string, size: number, points: number, gear: string]

const BOSS: Unit = ['Warboss', 1, 100, 'Kustom Shoota, Kustom Choppa']
const BOYZ: Unit = ['Boyz', 10, 85, '9x Shoota, 9x Slugga, 9x Choppa, Kustom Choppa and Kombi-Skorcha']
/**
 * `BOYZ` is listed here again, besides the unit that the Warboss leads. This second unit leaves
 * the Painboy with two possible units to join, so the import can't settle it alone.
 */
const OTHERS: readonly Unit[] = [
  ['Painboy', 1, 45, "'Urty Syringe, Dok's Toolz"],
  BOYZ,
  ['Gretchin', 10, 45, '10x Grot Blasta, 10x Scavenged Shivs'],
  ['Kommandos', 10, 125, '10x Slugga, 10x Choppa'],
  ['Lootas', 5, 50, 'Big Shoota, 4x Deffgun, 5x Gun Stock and Fists'],
  ['Nobz', 5, 115, '5x Kustom Krumpa and Kustom Shoota'],
  ['Meganobz', 2, 70, '2x Kustom Shoota and Power Klaw'],
  ['Flash Gitz', 5, 110, '5x Snazzgun, 5x Choppa'],
  ['Stormboyz', 5, 70, '5x Slugga, 4x Choppa, Kustom Choppa'],
  ['Tankbustas', 6, 160, '2 Rokkit Pistol, 5x Busta Rokkit Launcha, Choppa, 5x Gitstikka'],
  ['Burna Boyz', 5, 60, "Big Shoota, 4x Burna, 4x Cuttin' Flames, Gun Stock and Fists"],
  ['Warbikers', 3, 75, '2x Dual Dakkagun, Dual Kombi-Rokkit, 2x Choppa, Kustom Choppa'],
  ['Battlewagon', 1, 160, "Crushin' Bulk"],
  ['Deff Dread', 1, 130, 'Big Shoota and Skorcha, Dread Klaws'],
  [
    'Gorkanaut',
    1,
    325,
    'Deffstorm Mega-Shoota, 2x Dual Big Shoota, 2x Rokkit Launcha, Skorcha, Klaw of Gork',
  ],
  [
    'Morkanaut',
    1,
    345,
    '2x Dual Big Shoota, Kustom Mega-Blasta, Kustom Mega-Zappa, 2x Rokkit Launcha, Klaw of Mork',
  ],
  ['Killa Kans', 3, 130, '3x Kan Blasta, 3x Kan Klaw'],
]
/**
 * The 17 units above plus the Warboss and the Boyz he leads, which each format writes by hand: 19
 * in all.
 */
const count = OTHERS.length + 2
/**
 * Joins the units with a single line break, so a format that needs a blank line between units ends
 * its own text with another one.
 */
const lines = (write: (unit: Unit) => string) => OTHERS.map(write).join('\n')

/**
 * Each key serves three purposes: it names the test, it is the tool name that the preview must
 * show, and it becomes part of the screenshots' paths. Indentation and blank lines inside the
 * texts belong to the formats and shouldn't be tidied up.
 */
const TEXTS = {
  Quorvel: `Green Tide
Faction: Orks
Detachment: War Horde
Battle Size: Strike Force (2000 pts)

CHARACTER
Warboss (100 pts) · Warlord
   · ${BOSS[3]}
   └ Leads: Boyz ×10 (85 pts)
      · ${BOYZ[3]}

${lines(([name, size, points, gear]) => `${name} ×${size} (${points} pts)\n   · ${gear}\n`)}
Built with Quorvel · https://example.org`,

  'Official army app': `Green Tide (1990 points)

Orks
War Horde (3 Detachment Points)
Strike Force (2000 points)

ATTACHED UNITS

Attached Unit 1

Warboss (100 points)
  • Warlord
  • Attached as: Leader (Character)
  • ${BOSS[3]}
Boyz (85 points)
  • Attached as: Bodyguard (Battleline)
  • ${BOYZ[3]}

OTHER DATASHEETS

${lines(([name, , points, gear]) => `${name} (${points} points)\n  • ${gear}\n`)}`,

  'New Recruit': `+++ Green Tide +++
+ FACTION KEYWORD: Xenos - Orks
+ DETACHMENT: War Horde
+ BATTLE SIZE: Strike Force (2000 point limit)

Char1: 1x Warboss (100 pts): Warlord, ${BOSS[3]}
10x Boyz (85 pts): ${BOYZ[3]}
Led by: Char1: Warboss
${lines(([name, size, points, gear]) => `${size}x ${name} (${points} pts): ${gear}`)}`,

  ListForge: `Green Tide - Orks - War Horde (1990 Points)

Battle Size: Strike Force (2000 point limit)

Character:
Warboss (100 pts)
• Warlord
• B: ${BOSS[3]}
Boyz (85 pts)
• B: ${BOYZ[3]}
${lines(([name, , points, gear]) => `${name} (${points} pts)\n• B: ${gear}`)}`,

  Discord: `**Green Tide** - Orks - War Horde (1990 points)
Strike Force (2000 points)

Warboss (100 points) - Warlord
+ 10x Boyz (85 points)
${lines(([name, size, points]) => `${size}x ${name} (${points} points)`)}`,

  'War Organ': `Green Tide [1990 pts]
Orks
Battle Size: Strike Force (2000 point limit)
Detachment: War Horde

Warboss [100 pts]: Warlord
• ${BOSS[3]}
Boyz [85 pts]
• ${BOYZ[3]}
${lines(([name, , points, gear]) => `${name} [${points} pts]\n• ${gear}`)}`,
}

/**
 * The first-start steps are marked as done before the page opens, so that they don't stand in the
 * way of the import.
 */
async function importPage() {
  const device = await product.device()
  await device.seed(FIRST_START_DONE)
  await device.open('/roster/import')
  return device
}

/**
 * `fill` replaces the whole text, so a second paste on the same page starts over instead of adding
 * to the first.
 */
const paste = (page: Page, text: string) => page.getByLabel('Army list').fill(text)

/**
 * Serves both steps, since the import page and the finishing step each have a button with this
 * name; the last match is the one to press.
 */
const create = (page: Page) => page.getByRole('button', { name: 'Create List' }).last().click()

/** Expects the editor to open with these texts for the imported list, and again after a restart. */
async function expectList(page: Page, ...texts: string[]) {
  // The app changes the address itself once the list exists, so it is polled. An imported list's
  // id starts with `imp-` or `qr-`, and comparing just the path ignores host and query.
  await expect.poll(() => new URL(page.url()).pathname).toMatch(/^\/roster\/(?:imp|qr)-/)
  for (const text of texts) await page.getByText(text, { exact: true }).first().waitFor()
  // Seeing the same texts again after a restart shows that the list was saved and not merely held
  // in memory.
  await restart(page)
  for (const text of texts) await page.getByText(text, { exact: true }).first().waitFor()
}

test.each(Object.entries(TEXTS))(
  'a pasted list of 2,000 points from %s is imported, finished and kept',
  async (tool, text) => {
    const { page, shot, errors } = await importPage()
    await paste(page, text)
    // Reads “19 of 19 units matched”, so a single unit lost by one format's reader fails the test.
    await page.getByText(`${count} of ${count} units matched`).waitFor()
    await page.getByText(tool, { exact: true }).waitFor()
    await page.waitForTimeout(400)
    await shot(`import/${tool}`)
    await create(page)
    // The player has to choose which of two units the Painboy supports.
    await page.getByText('Support · required').waitFor()
    await page.waitForTimeout(400)
    await shot(`import/${tool}-finish`)
    // The first press led to the finishing step; this one creates the list although the Painboy's
    // place is still marked as required.
    await create(page)
    await expectList(page, `Units · ${count}`)
    await page.getByText('Green Tide', { exact: true }).first().waitFor()
    await shot(`import/${tool}-editor`)
    expect(errors).toEqual([])
  },
)

test('the list pasted last is the one created, and the preview shows what its units cost', async () => {
  const { page, shot, errors } = await importPage()
  // The name and the units are the parts that vary, so the two pastes can be told apart by both.
  const text = (name: string, unit: string) =>
    `${name} (1000 points)\n\nOrks\nWar Horde\nStrike Force (1,250 points)\nTake and Hold\n\n${unit}`
  await paste(page, text('First', 'Boyz (85 points)'))
  await page.getByText('1 of 1 unit matched').waitFor()
  const meganobz = 'Meganobz (180 points)\n  • 5x Meganob\n    ◦ 5x Power klaw\n    ◦ 5x Kustom shoota\n'
  // The unknown wargear follows the third copy, so it has to be reported without costing the unit
  // that it belongs to.
  await paste(page, text('Second', `${meganobz}\n${meganobz}\n${meganobz}  • 1x Frag launcher`))
  // Pressed without waiting for the new preview. If the app still used the result of the first
  // text, the list would be called First and have one unit instead of three.
  await create(page)
  await expectList(page, 'Units · 3')
  await page.getByText('Second', { exact: true }).first().waitFor()
  await page.goto('/roster/import')
  await paste(page, text('Second', `${meganobz}\n${meganobz}\n${meganobz}  • 1x Frag launcher`))
  await page.getByText('Not recognised and left out: Frag launcher').waitFor()
  // The third copy of a unit costs more.
  await page.getByText('215', { exact: true }).waitFor()
  await page.waitForTimeout(400)
  await shot('import/left-out')
  // This format shows which units are attached to each other, but not whether as Leader or Support.
  await paste(
    page,
    '**Third** - Orks - War Horde (130 points)\nStrike Force (2000 points)\n\nPainboy (45 points)\n+ 10x Boyz (85 points)',
  )
  // The text merely places the Boyz below the Painboy, so the role has to be worked out from the
  // units themselves.
  await page.getByText('↳ Support').waitFor()
  expect(errors).toEqual([])
})

/**
 * The test below expects this code to give a list called Coded with three units.
 */
const CODE =
  'QVR1jZA/D8IgEMW/yuVmEls3GXU3RgcH4wAU26aVa4SmUeJ396rEf4mJLDzuHj8eF9GhxAUVtkCBB9Z0ajxLyzLPLasW5TTLMoEFyt1eYM9bxJr7gzpp8qM7oGSDQRnRUO+CH9U2tWV+FThY1ZH7rEec1yWYirpOjS5e4kHuVO00nX+RV6n9TX7W4xuLC5dfoDnngCVpJgk+nGGYwKYiCgqUK8C05C0YOmoV4PHOnZKcY3r/t3tNTVMHaFXvTPXXjU3bl2VypiHNPj/8yh/xza2/x7q/3gA='

test('a pasted share code or short link is imported immediately', async () => {
  // Each text gets a device of its own, so the second round can't pass because of the list created
  // in the first.
  for (const text of [CODE, `${product.url}/l/abcdefgh23`]) {
    const { page } = await importPage()
    // Answers the lookup of the short link with the code, so that no stored link is needed. It has
    // to be in place before the paste, which sets off the import without a further click.
    await page.route('**/rpc/list_link', (route) => route.fulfill({ json: CODE }))
    await paste(page, text)
    await expectList(page, 'Coded', 'Units · 3')
  }
})

test('a chosen file can be imported, and a truncated one is reported as unreadable', async () => {
  const { page, shot, errors } = await importPage()
  // The file chooser opens in response to the click, so the wait for it begins first and is
  // awaited afterwards.
  const pick = async (name: string, text: string) => {
    const chooser = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: /^Import list file/ }).click()
    await (await chooser).setFiles({ name, mimeType: '', buffer: Buffer.from(text) })
  }
  // The units carry names but neither points nor gear, so matching has to work by name alone.
  const file = JSON.stringify({
    name: 'From a file',
    classIdentity: 'Roster§Roster',
    info: { name: 'Orks' },
    assets: { included: OTHERS.map(([name]) => ({ name, classification: 'Unit' })) },
  })
  // The first 300 characters end in the middle of the JSON, which can't be parsed. As a file this
  // gives a different message from the one for the same text when pasted.
  await pick('half.regiztry', file.slice(0, 300))
  await page.getByText(/^Couldn’t read that file/).waitFor()
  await shot('import/half-file')
  await paste(page, file.slice(0, 300))
  await page.getByText(/^Couldn’t find any units/).waitFor()
  await pick('list.regiztry', file)
  await page.getByText(`${OTHERS.length} of ${OTHERS.length} units matched`).waitFor()
  await create(page)
  await page.getByText('Finish The Import').waitFor()
  // Pressing “Create List” twice in a row creates only one list.
  await page
    .getByRole('button', { name: 'Create List' })
    .last()
    .evaluate((button) => {
      ;(button as HTMLElement).click()
      ;(button as HTMLElement).click()
    })
  // The 17 units of the file, without the two that the text formats add.
  await expectList(page, `Units · ${OTHERS.length}`)
  await page.goto('/rosters')
  await page.getByTestId('list-card').first().waitFor()
  await expect.poll(() => page.getByTestId('list-card').count()).toBe(1)
  expect(errors).toEqual([])
})
