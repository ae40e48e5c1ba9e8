import { COMMAND_NAME } from '#core/values/app-identity.ts'

/** How to start the tool: one way, or the usual one and another for terminals that do not find it. */
export function formatInvocationNote(invocation: string, fallbackInvocation?: string): string {
  if (fallbackInvocation === undefined) {
    return [
      `    ${invocation}`,
      '',
      `\`${COMMAND_NAME}\` runs it too when it is on PATH ("Install '${COMMAND_NAME}' Command in PATH" in the app's menu).`,
    ].join('\n')
  }
  return [
    `    ${invocation}`,
    '',
    `The installer puts \`${invocation}\` on PATH. If a terminal does not find it, use this in its place (in`,
    'PowerShell, with `&` before it):',
    '',
    `    ${fallbackInvocation}`,
  ].join('\n')
}
