interface Reply {
  data: unknown
  error: unknown
}

/** The data of a reply; throws if the request was refused. */
export async function dataOrThrow<T>(request: PromiseLike<Reply>): Promise<T> {
  const { data, error } = await request
  if (error) throw error
  return data as T
}

const camel = (column: string) => column.replace(/_(\w)/g, (_, letter: string) => letter.toUpperCase())

/** The record in a row: its columns in camelCase, without those that are null. */
export const recordOf = <T>(row: object): T =>
  Object.fromEntries(
    Object.entries(row).flatMap(([column, value]) => (value === null ? [] : [[camel(column), value]])),
  ) as T

export const recordsOf = <T>(rows: readonly object[] | null): T[] => (rows ?? []).map(recordOf<T>)

const UUID = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

/** Whether a value has the form of an id. Queries with other values fail. */
export const isId = (value: unknown): value is string => typeof value === 'string' && UUID.test(value)

/** Whether the service has a table. Only a yes is remembered; after a no, the next call asks again. */
export function tableExistenceCheck(ask: () => PromiseLike<Reply>): () => Promise<boolean> {
  let answer: Promise<boolean> | undefined
  const probe = async () => {
    const found = await dataOrThrow(ask()).then(
      () => true,
      () => false,
    )
    if (!found) answer = undefined
    return found
  }
  return () => {
    answer ??= probe()
    return answer
  }
}
