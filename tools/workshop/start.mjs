// `npm start`: installs what is missing, builds the web app when it changed, and serves the whole product.
import { installPackages, runProgram } from './setup.mjs'

installPackages()
const { buildWeb } = await import('./buildWeb.mjs')
buildWeb()
runProgram('tsx', ['server/main.ts', '--web', 'dist/web', ...process.argv.slice(2)])
