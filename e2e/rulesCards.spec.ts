import { expect, test } from 'vitest'
import { startServerAndBrowser } from './harness'

const product = startServerAndBrowser()

test('a keyword in a rules text opens its card beside it', async () => {
  const { page, errors, open, shot } = await product.device()
  await open('/?gallery=rules')
  await page.getByRole('button', { name: 'Sustained Hits 1: tap for the rule' }).click()
  const card = page.getByTestId('keyword-card')
  await card.getByText('Each critical hit').waitFor()
  await shot('kit/rule-card')
  await page.getByTestId('card-backdrop').click({ position: { x: 5, y: 5 } })
  await card.waitFor({ state: 'detached' })
  expect(errors).toEqual([])
})

test('in a dialog, going back closes the card first and then the dialog', async () => {
  const { page, errors, open } = await product.device()
  await open('/?gallery=keywords')
  await page.getByRole('button', { name: 'Chips in a window' }).click()
  const window = page.getByTestId('chip-window')
  const card = page.getByTestId('keyword-card')
  for (const chip of ['Fly', 'Oath of Moment']) {
    await window.getByRole('button', { name: chip }).click()
    await card.waitFor()
    await page.keyboard.press('Escape')
    await card.waitFor({ state: 'detached' })
  }
  await page.keyboard.press('Escape')
  await window.waitFor({ state: 'detached' })
  expect(errors).toEqual([])
})
