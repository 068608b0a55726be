import type { Page } from 'playwright-core'
import type { NecroGang } from '@/necromunda/lists/records'
import { readStoredTexts } from './deviceTexts'
import { FIRST_START_DONE } from './harness'

const GANGS = 'quorvel.necromunda.gangs.v1'

/** Stored texts of a device that is past the first start and has these gangs. */
export const storedTextsWithGangs = (...gangs: NecroGang[]) => ({
  ...FIRST_START_DONE,
  [GANGS]: JSON.stringify(gangs),
})

/** The gangs on the device, once it has written the last change. */
export async function storedGangs(page: Page): Promise<NecroGang[]> {
  await page.waitForTimeout(500)
  return JSON.parse((await page.evaluate(readStoredTexts))[GANGS] ?? '[]')
}
