/** A user's entry in an event, as far as lists care. */
export interface EventRegistration {
  eventId: string
  event: string
  /** True while the event locks its lists. */
  locked: boolean
  armyName: string | null
  factionId: string | null
}

/** There are no events yet, so nobody is registered. */
export async function listMyRegistrations(
  _userId: string,
): Promise<{ data: EventRegistration[] | null; error: string | null }> {
  return { data: [], error: null }
}
