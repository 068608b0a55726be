import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { testFighter, testGang } from '@/necromunda/testing'
import { button, expectAnnouncement, PHONE, restart, startServerAndBrowser, TABLET } from './harness'
import { storedGangs, storedTextsWithGangs } from './necromundaDevice'

const product = startServerAndBrowser()

const gun = { id: 'gun', name: 'Autogun', melee: false, ammo: '4+' }
const gang = testGang('Rust Kin', {
  fighters: [
    testFighter('Hanna', {
      type: 'Matriarch',
      role: 'leader',
      skills: ['inspiring', 'sprint', 'iron-will'],
      weapons: [gun],
      profile: { ...testFighter('').profile, W: 2, Ld: 8 },
    }),
    testFighter('Ilse', { skills: ['infiltrate', 'mentor'] }),
    testFighter('Ruth', { state: 'recovery' }),
  ],
  tactics: [{ id: 'trap', name: 'Trap', note: 'A fighter falls' }],
})
const device = storedTextsWithGangs(gang)

/** Waits for the sheet of reminders with this title, then closes it. */
async function closeMoment(page: Page, title: string) {
  await page.getByRole('dialog').getByText(title, { exact: true }).first().waitFor()
  await button(page, 'Close').last().click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
}

test.each([
  ['phone', PHONE, 'dark'],
  ['tablet', TABLET, 'light'],
])(
  'the tracker leads through a battle step by step, and the gang gets its results: %s',
  async (size, viewport, mode) => {
    const { page, seed, open, shot, errors } = await product.device(viewport)
    await seed({ ...device, 'quorvel.prefs.mode': mode })
    const picture = async (name: string) => {
      // Wait for sheets to fade in or out.
      await page.waitForTimeout(300)
      await shot(`necromunda/${name}-${size}`)
    }
    await open('/necromunda')
    await button(page, /^Start Battle/)
      .first()
      .click()
    await button(page, 'CHOOSE ALL').click()
    await page.getByRole('textbox', { name: 'Opponent' }).fill('Ann')
    await page.getByRole('textbox', { name: 'Scenario' }).fill('Ambush')
    await button(page, 'Their Fighters down').click()
    await button(page, 'Trap').click()
    await picture('setup')
    await button(page, 'Start Battle').last().click()
    await page.getByRole('dialog').getByText('Infiltrate').waitFor()
    await picture('moment')
    await closeMoment(page, 'Before the Battle')
    await picture('before')
    await button(page, 'Start Round 1').click()
    await page.getByRole('dialog').getByText('Trap').waitFor()
    await button(page, 'PLAYED IT: Trap').last().click()
    await page.getByRole('dialog').getByText('Nothing of your crew’s comes into play here.').waitFor()
    await closeMoment(page, 'Priority Phase')
    await page.getByText('Played in round 1').waitFor()
    await button(page, 'Ann').click()
    await picture('priority')
    await button(page, 'Action Phase').click()
    await picture('their-turn')
    const ours = 'Action Phase, Your Turn to Activate, 2 yours · 0 theirs left, Round 1'
    await expectAnnouncement(page, () => button(page, 'They Activated').click(), ours)
    await button(page, 'Activate: Hanna').click()
    await closeMoment(page, 'Activation')
    await picture('activating')
    await page.getByText('Matriarch · Dash 11"').waitFor()
    // Two quick taps take both of Hanna's wounds. Without wounds, her skills do nothing.
    await button(page, 'Hanna: Wounds down').dblclick()
    await page.getByText('Matriarch · Dash 8"').waitFor()
    await button(page, /^Autogun/).click()
    await page.getByText('OUT OF AMMO').waitFor()
    await page.getByRole('radio', { name: 'Hanna: Out of Action' }).click()
    await closeMoment(page, 'Out of Action')
    await page.getByText('Hanna', { exact: true }).last().scrollIntoViewIfNeeded()
    await picture('cards')
    await button(page, 'End Activation').click()
    await restart(page)
    await button(page, 'Activate: Ilse').click()
    await button(page, 'End Activation').click()
    await page.getByText('Every fighter has activated.').waitFor()
    await button(page, 'End Phase').click()
    await page.getByText('BOTTLE CHECK', { exact: true }).waitFor()
    await picture('end')

    await button(page, 'End Battle').click()
    const sheet = page.getByRole('dialog')
    await sheet.getByRole('button', { name: 'Drawn' }).click()
    await button(page, 'Hanna: XP up').dblclick()
    await button(page, 'Ilse: XP up').click()
    await button(page, 'Hanna: Tens: 4').click()
    expect(await button(page, 'Save to Gang').isDisabled()).toBe(true)
    await button(page, 'Cancel').click()
    await sheet.waitFor({ state: 'detached' })
    await button(page, 'End Battle').click()
    await button(page, 'Hanna: Units: 5').click()
    await picture('after')
    await button(page, 'Save to Gang').dblclick()
    await page.getByText('Their Fighters').waitFor()
    const stored = (await storedGangs(page))[0]!
    expect(stored.log.map(({ kind, text }) => `${kind}: ${text}`)).toEqual([
      'battle: Ann · Ambush',
      'xp: Hanna +2',
      'injury: Hanna: 45',
      'xp: Ilse +1',
    ])
    expect(stored.fighters[0]!.state).toBe('recovery')
    const wide = await page.evaluate(() => document.documentElement.scrollWidth - innerWidth)
    expect(wide).toBeLessThanOrEqual(0)
    expect(errors).toEqual([])
  },
)

test('a battle tracked by hand has no steps and opens no sheets by itself', async () => {
  const { page, seed, open, shot, errors } = await product.device()
  await seed({ ...device, 'quorvel.prefs.battleTracking': 'manual' })
  await open('/necromunda/battle')
  await button(page, 'CHOOSE ALL').click()
  await button(page, 'Start Battle').last().click()
  await page.getByText('Manual Tracking').waitFor()
  await page.getByRole('switch', { name: 'Ilse: READY' }).click()
  await button(page, 'End Round').click()
  await page.getByRole('heading', { name: 'Round 2' }).waitFor()
  await page.getByRole('radio', { name: 'Ilse: Out of Action' }).click()
  await button(page, 'End Round').click()
  await page.getByText('Test on Leadership 8 (Hanna).', { exact: false }).waitFor()
  await shot('necromunda/manual')
  await button(page, 'Next Round').click()
  await page.getByRole('heading', { name: 'Round 3' }).waitFor()
  expect(await page.getByText('BOTTLE CHECK', { exact: true }).count()).toBe(0)
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  // If a battle ends early, its result can be saved to the gang or dropped.
  await button(page, 'ABANDON').click()
  await page.getByTestId('confirm').getByRole('button', { name: 'End Battle' }).click()
  // Look only in this dialog: the previous one is still fading out.
  const after = page.getByRole('dialog', { name: 'After the Battle' })
  await after.getByRole('button', { name: 'Cancel' }).click()
  await after.waitFor({ state: 'detached' })
  await button(page, 'ABANDON').click()
  await button(page, 'Abandon').click()
  await page.getByText('Their Fighters').waitFor()
  expect(errors).toEqual([])
})
