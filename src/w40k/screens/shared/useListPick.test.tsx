// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { list } from '@/w40k/lists/testing'
import { useListPick } from './useListPick'

const datasheets = vi.hoisted(() => ({ load: Promise.resolve() }))
vi.mock('@/ui/confirm', () => ({ confirm: () => {} }))
vi.mock('@/w40k/data/downloads', () => ({ ensureDatasheets: () => datasheets.load }))

const OLD = list([], { name: 'Old', edition: '10e' })
const NEW = list([], { name: 'New' })

interface Sheet {
  isOpen: boolean
  picked: string[]
  pick?: (roster: typeof OLD) => void
  close: () => void
}

function Lists({ sheet }: { sheet: Sheet }) {
  const { isOpen: visible, close: onClose, picked } = sheet
  sheet.pick = useListPick({ visible, onClose }, ({ name }) => picked.push(name)).pick
  return null
}

function openSheet(): Sheet {
  const root = createRoot(document.createElement('div'))
  const draw = () => root.render(<Lists sheet={sheet} />)
  const sheet: Sheet = {
    isOpen: true,
    picked: [],
    close() {
      sheet.isOpen = false
      draw()
    },
  }
  draw()
  return sheet
}

test.each([
  ['stays open until the datasheets are there', () => {}, true, ['Old']],
  ['picks nothing once it was closed', (sheet: Sheet) => sheet.close(), false, []],
  ['picks another list at once', (sheet: Sheet) => sheet.pick?.(NEW), false, ['New']],
])(
  'while the datasheets of a picked list are loading, the sheet %s',
  async (_, meanwhile, isOpen, picked) => {
    vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
    let come = () => {}
    datasheets.load = new Promise((resolve) => {
      come = resolve
    })
    const sheet = await act(openSheet)
    await act(async () => sheet.pick?.(OLD))
    await act(async () => meanwhile(sheet))
    expect(sheet.isOpen).toBe(isOpen)
    await act(async () => come())
    expect(sheet).toMatchObject({ isOpen: false, picked })
  },
)
