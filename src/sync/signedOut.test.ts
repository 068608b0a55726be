/*
 * Checks what becomes of signed-out items when an account is opened, and how refusals are
 * remembered.
 */
import { describe, expect, test } from 'vitest'
import { anonDecision, answerAnon, declinedIds, storeDeclined } from './signedOut'

describe('items made while signed out', () => {
  // 'b' has no name, so the offer must show 'Untitled' for it.
  const items = ['a', 'b', 'c', 'd', 'e', 'f'].map((id) => ({ id, name: id === 'b' ? undefined : id }))

  test('signed-out items are added to an empty account, and offered to any other', () => {
    const declined = new Set(['a'])
    expect(anonDecision(true, items, declined)).toEqual({
      kind: 'adopt',
      take: items.slice(1),
      stay: [items[0]],
    })
    // The count covers all six items, but only the first four are named.
    expect(anonDecision(false, items, new Set())).toEqual({
      kind: 'offer',
      offer: { count: 6, names: ['a', 'Untitled', 'c', 'd'] },
    })
    expect(anonDecision(true, items.slice(0, 1), declined)).toEqual({ kind: 'none' })
  })

  test('accepting the offer takes in every item that was not declined before; refusing it declines them all, each listed once', () => {
    const yes = answerAnon(true, items, new Set(['a']))
    expect([yes.take, yes.stay]).toEqual([items.slice(1), [items[0]]])
    const no = answerAnon(false, items, new Set(['a']))
    expect([no.take, no.stay]).toEqual([[], items])
    // The refusals go through their stored text, as after a restart; refusing again must not list
    // an id twice.
    const again = answerAnon(false, items, declinedIds(storeDeclined(no.declined)))
    expect(storeDeclined(again.declined)).toBe('["a","b","c","d","e","f"]')
  })
})
