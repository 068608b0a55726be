/** The router's routes for the files in `app`: the pattern of each, and the routes below it. */
export interface Routes {
  readonly [name: string]: string | { path?: string; screens?: Routes }
}

/** Groups, placeholders and routes without a path of their own can match any address. */
const ANYWHERE = /^($|[(:*])/

/** The routes that an address can match: those that begin with the same word. */
export function candidateRoutesFor(address: string, routes: Routes): Routes {
  const word = /^\/*([^/?#]*)/.exec(address)?.[1]
  const found: Record<string, Routes[string]> = {}
  for (const [name, route] of Object.entries(routes)) {
    const { path = '', screens = undefined } = typeof route === 'string' ? { path: route } : route
    if (path === '' && screens) found[name] = { path, screens: candidateRoutesFor(address, screens) }
    else if (ANYWHERE.test(path) || path.split('/')[0] === word) found[name] = route
  }
  return found
}
