// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { shareTextFile } from './share'

vi.mock('./clipboard', () => ({}))

// XML isn't among the types in `SHARED_BY_ALL`, so after the refusal `shareBlob` falls back to a
// download. "text/csv" is, so the error is thrown on and nothing is saved.
test.each([
  ['Horde.ros', 'application/xml', ['Horde.ros'], undefined],
  ['Models.csv', 'text/csv', [], 'NotAllowedError'],
])(
  'if the browser refuses to share %s, the file is saved or the refusal reported',
  async (fileName, mimeType, kept, told) => {
    const saved: string[] = []
    // A download ends in a click on a link, so its file name is recorded here.
    vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
      saved.push(this.download)
    })
    const share = () => Promise.reject(new DOMException('Permission denied', 'NotAllowedError'))
    Object.assign(navigator, { canShare: () => true, share })
    const failure = await shareTextFile('…', { fileName, mimeType, title: 'Horde' }).catch(
      (error) => error.name,
    )
    expect([saved, failure]).toEqual([kept, told])
  },
)
