const [mode, ...args] = process.argv.slice(2)

if (mode === 'cli') {
  const { runCommandLine } = await import('#cli/commands/command-line.ts')
  await runCommandLine(args)
} else {
  console.error('The window is not built yet. With the first argument "cli" this is the command-line tool.')
  process.exitCode = 1
}
