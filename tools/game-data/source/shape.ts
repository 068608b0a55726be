// Validates data from outside: returns a value of the described type, or throws an error that names the place. A
// missing list becomes an empty one, and a missing record one without fields.

export type Read<T> = (value: unknown, at: string) => T

type Fields = Record<string, Read<unknown>>

function wrong(wanted: string, at: string): never {
  throw new Error(`${at}: no ${wanted}`)
}

export const text: Read<string> = (value, at) => (typeof value === 'string' ? value : wrong('text', at))

export const whole: Read<number> = (value, at) =>
  Number.isSafeInteger(value) ? (value as number) : wrong('whole number', at)

export const flag: Read<boolean> = (value, at) => (typeof value === 'boolean' ? value : wrong('flag', at))

export const list =
  <T>(item: Read<T>): Read<T[]> =>
  (value = [], at) =>
    Array.isArray(value) ? value.map((each, i) => item(each, `${at}[${i}]`)) : wrong('list', at)

export const maybe =
  <T>(read: Read<T>): Read<T | undefined> =>
  (value, at) =>
    value === undefined ? undefined : read(value, at)

export const record =
  <F extends Fields>(fields: F): Read<{ [K in keyof F]: ReturnType<F[K]> }> =>
  (value = {}, at) => {
    if (typeof value !== 'object' || value === null) return wrong('record', at)
    const entries = Object.entries(fields).map(([name, read]) => [
      name,
      read((value as Record<string, unknown>)[name], `${at}.${name}`),
    ])
    return Object.fromEntries(entries)
  }
