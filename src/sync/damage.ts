import { createStore } from 'zustand/vanilla'

/** Whether something that this device keeps could not be read whole, until the player has been told. */
export const damage = createStore(() => ({ isFound: false }))

export const noteDamage = (): void => damage.setState({ isFound: true })
export const ackDamage = (): void => damage.setState({ isFound: false })
