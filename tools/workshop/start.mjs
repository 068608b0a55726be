// `npm start`: installs what is missing, builds the web app when it changed, and serves the whole product.
import { installPackages, run } from './setup.mjs'

installPackages()
const { buildWeb } = await import('./buildWeb.mjs')
buildWeb()
run('npx', ['tsx', 'server/main.ts', '--web', 'dist/web', ...process.argv.slice(2)])
