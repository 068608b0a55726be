/** A phone slides the next page in while it is being built. */
export function usePreparedPage(_address: string): void {}
