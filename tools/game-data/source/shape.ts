// Validates data from outside: returns a value of the described type, or throws an error that names the place. A
// missing list becomes an empty one, and a missing record one without fields.

export type Validate<T> = (value: unknown, at: string) => T

type Fields = Record<string, Validate<unknown>>

function wrong(wanted: string, at: string): never {
  throw new Error(`${at}: no ${wanted}`)
}

export const text: Validate<string> = (value, at) => (typeof value === 'string' ? value : wrong('text', at))

export const wholeNumber: Validate<number> = (value, at) =>
  Number.isSafeInteger(value) ? (value as number) : wrong('whole number', at)

export const flag: Validate<boolean> = (value, at) => (typeof value === 'boolean' ? value : wrong('flag', at))

export const list =
  <T>(item: Validate<T>): Validate<T[]> =>
  (value = [], at) =>
    Array.isArray(value) ? value.map((each, i) => item(each, `${at}[${i}]`)) : wrong('list', at)

export const optional =
  <T>(read: Validate<T>): Validate<T | undefined> =>
  (value, at) =>
    value === undefined ? undefined : read(value, at)

export const record =
  <F extends Fields>(fields: F): Validate<{ [K in keyof F]: ReturnType<F[K]> }> =>
  (value = {}, at) => {
    if (typeof value !== 'object' || value === null) return wrong('record', at)
    const entries = Object.entries(fields).map(([name, read]) => [
      name,
      read((value as Record<string, unknown>)[name], `${at}.${name}`),
    ])
    return Object.fromEntries(entries)
  }
