/** What the live link has done lately, in lines that help to find out why two phones don't meet. Never stored. */

const LINES_AT_MOST = 80

const lines: string[] = []
let tag = ''

/** Marks all later lines. */
export function setSyncTag(next: string): void {
  tag = next
}

export function logSync(message: string): void {
  const time = new Date().toISOString().slice(11, 19)
  const line = [time, ...(tag ? [`[${tag}]`] : []), message].join(' ')
  lines.push(line)
  if (lines.length > LINES_AT_MOST) lines.shift()
  console.log(`[live-sync] ${line}`)
}

/** Oldest first. */
export const getSyncLog = (): string[] => [...lines]
