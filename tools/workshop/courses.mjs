// `npm run courses -- FOLDER 5000` runs that many new random courses (see src/platform/testing/courses.ts) for each of
// the folder's tests. Give the name of a failed course instead of the number to replay it.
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
