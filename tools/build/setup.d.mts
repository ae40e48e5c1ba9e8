export const root: string
export const nodeProgram: string
export function ensureInstalled(options?: { withTools?: boolean }): void
export function isInstalled(folder: string, options: { withTools: boolean }): boolean
export function installCompiler(): void
export function compilerIsInstalled(): boolean
export function ensureBuilt(): void
export function copyBuilt(folder: string): void
export function runProgram(args: readonly string[], cwd?: string): void
export function fail(message: string): never
