/**
 * Runs code that a script has written. What it prints goes to the error stream, because the output belongs to the
 * command, and it cannot end the process: the command would have succeeded without a package.
 */
export function runScriptCode<Value>(run: () => Value): Value {
  const { exit } = process
  const write = Object.getOwnPropertyDescriptor(process.stdout, 'write')
  process.exit = () => {
    throw new Error('process.exit was called, which a DSL cannot do')
  }
  process.stdout.write = process.stderr.write.bind(process.stderr)
  try {
    return run()
  } finally {
    process.exit = exit
    if (write === undefined) Reflect.deleteProperty(process.stdout, 'write')
    else Object.defineProperty(process.stdout, 'write', write)
  }
}
