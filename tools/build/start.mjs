// npm start: opens the window; with arguments it is the command line.
import { ensureBuilt, ensureInstalled, runProgram } from './setup.mjs'

ensureInstalled()
ensureBuilt()

const args = process.argv.slice(2)
// npm runs scripts in the project folder; paths among the arguments mean the caller's.
runProgram(args.length > 0 ? ['cli', ...args] : [], process.env.INIT_CWD)
