import type { Page } from 'playwright-core'

const LOOKS = 3

/** What the tracker asks and reminds of by itself, with the button that puts it off. */
const PUT_OFF = { 'card-choice': 'Done', 'army-choice': 'Done', reminders: 'LATER' }

/** Closes what comes up at the start of a phase, until nothing more comes. */
export async function later(page: Page): Promise<void> {
  await page
    .getByText(/ Turn$/)
    .first()
    .waitFor()
  for (let look = 0; look < LOOKS; look++) {
    await page.waitForTimeout(400)
    for (const [sheet, name] of Object.entries(PUT_OFF)) {
      const open = page.getByTestId(sheet)
      if (!(await open.isVisible())) continue
      await open.getByRole('button', { name, exact: true }).click()
      await open.waitFor({ state: 'hidden' })
      look = -1
    }
  }
}
