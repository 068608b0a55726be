import { createStore } from 'zustand/vanilla'

/** Whether something stored on this device turned out to be damaged; reset once the player has been told. */
export const damage = createStore(() => ({ isFound: false }))

export const reportDamagedData = (): void => damage.setState({ isFound: true })
export const acknowledgeDamagedData = (): void => damage.setState({ isFound: false })
