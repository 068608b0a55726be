import { readdirSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { CONTEXT_MARK, PLURAL_PREFIX } from '../../src/i18n/tr'

interface Node {
  type: string
  loc?: { start: { line: number } }
  [field: string]: unknown
}

const { parseSync } = createRequire(import.meta.url)('@babel/core') as {
  parseSync: (code: string, options: object) => Node
}

export interface SourceTexts {
  /** Catalog keys in the order of the code. */
  keys: Set<string>
  /** Calls of translation functions whose text isn't written out in the code, each as "file:line function". */
  unread: string[]
}

/** Every text that the app hands to the translation functions. */
export function sourceTexts(root: string): SourceTexts {
  const found: SourceTexts = { keys: new Set(), unread: [] }
  for (const folder of ['app', 'src']) {
    for (const name of readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' }).sort()) {
      if (!/\.tsx?$/.test(name) || /\.test\.tsx?$/.test(name)) continue
      const file = join(folder, name)
      collectTextsFrom(readFileSync(join(root, file), 'utf8'), file, found)
    }
  }
  return found
}

/** For each translation function, the catalog keys that its arguments make. */
const KEYS: ReadonlyMap<string, (args: Node[]) => (string[] | null)[]> = new Map([
  ['tr', ([text]: Node[]) => [textsOf(text) ?? []]],
  ['trk', ([text]: Node[]) => [textsOf(text)]],
  ['phrase', ([text]: Node[]) => [textsOf(text)]],
  ['trn', ([, , other]: Node[]) => [plural(other)]],
  ['phraseN', ([, , other]: Node[]) => [plural(other)]],
  [
    'trc',
    ([context, text]: Node[]) => {
      const texts = textsOf(text)
      const contexts = textsOf(context)
      return [contexts && texts && contexts.flatMap((c) => texts.map((t) => c + CONTEXT_MARK + t))]
    },
  ],
])

const plural = (other: Node | undefined) => textsOf(other)?.map((text) => PLURAL_PREFIX + text) ?? null

export function collectTextsFrom(code: string, file: string, found: SourceTexts): void {
  const plugins = file.endsWith('x') ? ['typescript', 'jsx'] : ['typescript']
  const tree = parseSync(code, { filename: file, babelrc: false, configFile: false, parserOpts: { plugins } })
  const functions = translationFunctions(tree, file)
  visit(tree, (node) => {
    if (node.type !== 'CallExpression') return
    const callee = node.callee as Node
    const name = callee.type === 'Identifier' ? functions.get(callee.name as string) : undefined
    for (const keys of KEYS.get(name ?? '')?.(node.arguments as Node[]) ?? []) {
      if (keys) for (const key of keys) found.keys.add(key)
      else if (!file.startsWith(join('src', 'i18n')))
        found.unread.push(`${file}:${node.loc?.start.line} ${name}`)
    }
  })
}

/** The translation functions that a file imports, by their local names. Other functions may have the same names. */
function translationFunctions(tree: Node, file: string): Map<string, string> {
  const functions = new Map<string, string>()
  // The modules of src/i18n use these functions without an import.
  if (file.startsWith(join('src', 'i18n'))) for (const name of KEYS.keys()) functions.set(name, name)
  visit(tree, (node) => {
    if (node.type !== 'ImportDeclaration') return
    if (!/^@\/i18n\/(tr|phrase)$/.test((node.source as Node).value as string)) return
    for (const { imported, local } of node.specifiers as { imported?: Node; local: Node }[])
      if (imported) functions.set(local.name as string, imported.name as string)
  })
  return functions
}

function visit(value: unknown, callback: (node: Node) => void): void {
  if (Array.isArray(value)) {
    for (const item of value) visit(item, callback)
  } else if (value && typeof value === 'object' && 'type' in value) {
    callback(value as Node)
    for (const [field, child] of Object.entries(value)) if (field !== 'loc') visit(child, callback)
  }
}

/** All texts that an expression can yield, or null if one of them isn't a literal. */
function textsOf(node: Node | undefined): string[] | null {
  const both = (a: unknown, b: unknown, join: (left: string[], right: string[]) => string[]) => {
    const [left, right] = [textsOf(a as Node), textsOf(b as Node)]
    return left && right && join(left, right)
  }
  switch (node?.type) {
    case 'StringLiteral':
      return [node.value as string]
    case 'TemplateLiteral': {
      const [only, ...more] = node.quasis as { value: { cooked: string } }[]
      return only && more.length === 0 ? [only.value.cooked] : null
    }
    case 'BinaryExpression':
      return both(node.left, node.right, (a, b) => a.flatMap((left) => b.map((right) => left + right)))
    case 'ConditionalExpression':
      return both(node.consequent, node.alternate, (a, b) => [...a, ...b])
    case 'TSAsExpression':
    case 'TSSatisfiesExpression':
    case 'TSNonNullExpression':
      return textsOf(node.expression as Node)
    default:
      return null
  }
}
