// `npm run courses -- FOLDER 5000`: that many random courses of the stores there, others each time. In place of the
// number, the name of a course that failed plays it again.
import { join } from 'node:path'
import { filesBelow, root, runProgram } from './setup.mjs'

const [folder = 'src', which = '1000'] = process.argv.slice(2).filter((word) => word !== '--')
const isName = which.includes('/')
process.env.COURSES = isName ? '1' : which
process.env.COURSE = isName ? which : String(Date.now() % 2 ** 31)
const files = [...filesBelow(join(root, folder))].filter((file) => /\.courses\.test\.tsx?$/.test(file))
if (files.length === 0) {
  console.error(`There are no courses in ${folder}.`)
  process.exit(1)
}
runProgram('vitest', ['run', ...files])
