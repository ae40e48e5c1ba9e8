import { canCompile } from './find-compiler.ts'

/** All processes of a run share one compiler: it uses several cores, and takes most of its time to get fast. */
export default async function provideCompiler(): Promise<(() => void) | undefined> {
  if (!canCompile()) return undefined
  const { shareCompiler } = await import('./compiler/csharp.ts')
  return shareCompiler()
}
