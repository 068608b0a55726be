import type { Page } from 'playwright-core'

const LOOKS = 3

/** Puts off what the tracker reminds of at the start of a phase, which comes once the last sheet has gone. */
export async function later(page: Page): Promise<void> {
  await page.getByText(/ Turn$/).first().waitFor()
  const reminders = page.getByTestId('reminders')
  for (let look = 0; look < LOOKS; look++) {
    await page.waitForTimeout(500)
    if (!(await reminders.isVisible())) continue
    await reminders.getByRole('button', { name: 'LATER' }).click()
    await reminders.waitFor({ state: 'hidden' })
    return
  }
}
