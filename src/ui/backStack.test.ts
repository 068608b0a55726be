/*
 * Checks that the back action reaches a page only once no layer is left over it, even if the page
 * registered after a layer.
 */
import { expect, test, vi } from 'vitest'
import { onBackAction, onPageBackAction, runBackAction } from './backStack'

vi.mock('@/platform/systemBack', () => ({ onSystemBack: () => () => {} }))

test('a page that asks for the back action while a sheet is open does not take it from the sheet', () => {
  const heard: string[] = []
  const closeSheet = onBackAction(() => heard.push('sheet'))
  const letGo = onPageBackAction(() => heard.push('page'))
  const closeQuestion = onBackAction(() => heard.push('question'))
  runBackAction()
  closeQuestion()
  runBackAction()
  closeSheet()
  runBackAction()
  letGo()
  // With no handler left, the action does nothing.
  runBackAction()
  expect(heard).toEqual(['question', 'sheet', 'page'])
})
