import type { Page } from 'playwright-core'

const LOOKS = 3

/** What the tracker asks and reminds of by itself, with the button that puts it off. */
const PUT_OFF = {
  'card-choice': 'Done',
  'army-choice': 'Done',
  reminders: 'LATER',
  // A card that was drawn may be swapped.
  'side-sheet': 'KEEP CARD',
}

/** Closes what comes up at the start of a phase, until nothing more comes. */
export async function later(page: Page): Promise<void> {
  await page
    .getByText(/ Turn$/)
    .first()
    .waitFor()
  for (let look = 0; look < LOOKS; look++) {
    await page.waitForTimeout(400)
    for (const [sheet, name] of Object.entries(PUT_OFF)) {
      const button = page.getByTestId(sheet).getByRole('button', { name, exact: true })
      if (!(await button.isVisible())) continue
      // The next question may bring a button of the same name.
      const pressed = await button.elementHandle()
      await button.click()
      await pressed?.waitForElementState('hidden')
      look = -1
    }
  }
}
