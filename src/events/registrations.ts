/** An event to which a list was handed in. */
export interface Submission {
  eventId: string
  event: string
}

export interface Registration extends Submission {
  /** True while the event holds the user's list. */
  locked: boolean
  armyName: string | null
  factionId: string | null
}

/** There are no events yet, so nothing is known of them: the locks of a list stay as they are. */
export async function listMyRegistrations(
  _userId: string,
): Promise<{ data: Registration[] | null; error: string | null }> {
  return { data: null, error: null }
}
