import { expect, test } from 'vitest'
import { filterEvents } from './eventFilter'
import { fromKm, haversineKm, toKm } from './places'

const HERE = { lat: 48, lng: 11 }
const event = (name: string, more = {}) => ({ kind: 'league', name, ...more })

test('distances are converted between km and miles, and follow the earth’s surface', () => {
  expect(toKm(50, 'mi')).toBeCloseTo(80.4672, 10)
  expect(fromKm(toKm(50, 'mi'), 'mi')).toBe(50)
  expect(haversineKm({ lat: 90, lng: 0 }, { lat: -90, lng: 0 })).toBeCloseTo(20015.09, 2)
  expect(haversineKm(HERE, HERE)).toBe(0)
})

test('a search around a place lists the nearest event first, includes one exactly at the radius, and leaves out events without a position', () => {
  const edge = event('Edge', { lat: 49, lng: 11, startsOn: '2026-01-01' })
  const events = [
    edge,
    event('Ulm'),
    event('Near', { lat: 48.1, lng: 11 }),
    event('Far', { lat: 60, lng: 11 }),
  ]
  const radiusKm = haversineKm(HERE, { lat: 49, lng: 11 })
  const found = filterEvents(events, { center: HERE, radiusKm })
  expect(found.map(({ name }) => name)).toEqual(['Near', 'Edge'])
  expect(found[1]).toEqual({ ...edge, distanceKm: radiusKm })
  expect(edge).not.toHaveProperty('distanceKm')
})

test.each([
  [{}, ['Early', 'Late', 'A', 'B']],
  [{ q: '  ULM munster ' }, ['A']],
  [{ kind: 'crusade' }, ['Late']],
  [{ q: '  ', center: HERE }, ['Early', 'Late', 'A', 'B']],
])('without a radius, the filter %j finds the events %j', (filter, names) => {
  const events = [
    event('B'),
    event('Late', { startsOn: '2026-09-01', kind: 'crusade' }),
    event('A', { city: 'Ulm', location: 'Munster Hall' }),
    event('Early', { startsOn: '2026-02-01' }),
  ]
  expect(filterEvents(events, filter).map(({ name }) => name)).toEqual(names)
})
