export function buildWeb(options?: { test?: boolean; named?: boolean }): Promise<string>
