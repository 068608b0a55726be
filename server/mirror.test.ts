import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openDatabase } from './database.ts'
import { importTournamentResults } from './mirror.ts'

test('importing tournament results replaces all rows or none, and tells the app that there are results to show', async () => {
  const { db, close } = await openDatabase()
  const folder = await mkdtemp(join(tmpdir(), 'mirror-'))
  const put = (table: string, rows: unknown) =>
    writeFile(join(folder, `${table}.json`), typeof rows === 'string' ? rows : JSON.stringify(rows))
  const state = async () => {
    const { rows } = await db.query<{ events: number; enabled: boolean }>(
      `select (select count(*)::int from tourney_events) as events, (value -> 'enabled')::bool as enabled
       from app_config where key = 'tournament_results'`,
    )
    return rows[0]
  }
  const event = { id: 'e1', name: 'GT', event_date: '2026-12-01' }
  const placing = { event_id: 'e1', slot: 1, ranking: 1, player_name: 'Ann', faction_raw: 'Orks' }
  expect(await state()).toEqual({ events: 0, enabled: false })
  await put('tourney_events', [event, { ...event, id: 'e2' }])
  await put('tourney_placings', [placing])
  for (const table of ['meta_faction_stats', 'lh_faction_matchups_season', 'lh_disposition_matchups_season'])
    await put(table, [])
  await expect(importTournamentResults(db, folder)).rejects.toThrow('lh_weekends.json')
  await put('lh_weekends', [{ weekend_end: '2026-12-06' }])
  expect(await importTournamentResults(db, folder)).toBe(4)
  expect(await state()).toEqual({ events: 2, enabled: true })
  await put('tourney_events', [event])
  await put('lh_weekends', [{ weekend_end: 'soon' }])
  await expect(importTournamentResults(db, folder)).rejects.toThrow('lh_weekends.json')
  expect(await state()).toEqual({ events: 2, enabled: true })
  await close()
  await rm(folder, { recursive: true })
})
