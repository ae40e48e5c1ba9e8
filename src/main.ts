const [mode, ...args] = process.argv.slice(2)

if (mode === 'cli') {
  const { runCommandLine } = await import('#cli/commands/command-line.ts')
  await runCommandLine(args)
} else {
  const { runApplication } = await import('#host/channels/run-application.ts')
  await runApplication()
}
