import type { Page } from 'playwright-core'

const LOOKS = 3

/** Sheets that the tracker opens by itself, each with the button that dismisses it. */
const PUT_OFF = {
  'card-choice': 'Done',
  'army-choice': 'Done',
  reminders: 'LATER',
  // Asks whether to swap a card that was just drawn.
  'side-sheet': 'KEEP CARD',
}

/** Dismisses the sheets at the start of a phase until no more come. */
export async function dismissSheets(page: Page): Promise<void> {
  await page
    .getByText(/ Turn$/)
    .first()
    .waitFor()
  for (let look = 0; look < LOOKS; look++) {
    await page.waitForTimeout(400)
    for (const [sheet, name] of Object.entries(PUT_OFF)) {
      const button = page.getByTestId(sheet).getByRole('button', { name, exact: true })
      if (!(await button.isVisible())) continue
      // Wait until this very button is gone: the next sheet may have a button of the same name.
      const pressed = await button.elementHandle()
      await button.click()
      await pressed?.waitForElementState('hidden')
      look = -1
    }
  }
}
