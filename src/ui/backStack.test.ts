import { expect, test, vi } from 'vitest'
import { goBack, takeBack, takePageBack } from './backStack'

vi.mock('@/platform/systemBack', () => ({ onSystemBack: () => () => {} }))

test('a page that asks for the back action while a sheet is open does not take it from the sheet', () => {
  const heard: string[] = []
  const closeSheet = takeBack(() => heard.push('sheet'))
  const letGo = takePageBack(() => heard.push('page'))
  const closeQuestion = takeBack(() => heard.push('question'))
  goBack()
  closeQuestion()
  goBack()
  closeSheet()
  goBack()
  letGo()
  goBack()
  expect(heard).toEqual(['question', 'sheet', 'page'])
})
