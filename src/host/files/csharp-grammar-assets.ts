/*
 * Loads the runtime and the grammar of the C# parser side by side, and fails as a whole if either
 * is unavailable. Installed packages have fixed file names; in a packaged program the names carry
 * a hash, so the folder is searched for them.
 */
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { CSharpParserAssets } from '#codegen/csharp-reader/syntax-reader.ts'
import { APP_NAME } from '#core/values/app-identity.ts'

/** Where the application lies, and whether it was built. */
type Application = { readonly applicationRoot: string; readonly packaged: boolean }

/** The modules of the C# parser: from the installed packages, or from the window's files where those are not shipped. */
export async function loadCSharpGrammarAssets({ applicationRoot, packaged }: Application): Promise<CSharpParserAssets> {
  const packages = join(applicationRoot, 'node_modules')
  const assets = join(applicationRoot, 'dist/window/assets')
  const [runtime, grammar] = await Promise.all(
    packaged
      ? [readShippedModule(assets, 'web-tree-sitter'), readShippedModule(assets, 'tree-sitter-c_sharp')]
      : [
          readFile(join(packages, 'web-tree-sitter/web-tree-sitter.wasm')),
          readFile(join(packages, 'tree-sitter-c-sharp/tree-sitter-c_sharp.wasm')),
        ],
  )
  return { runtime, grammar }
}

async function readShippedModule(folder: string, name: string): Promise<Uint8Array> {
  // Anchored at both ends: `web-tree-sitter-D_a-1.wasm` matches, the same name with `.js` does
  // not.
  const form = new RegExp(`^${name}-[A-Za-z0-9_-]+\\.wasm$`)
  const [file, ...others] = (await readdir(folder)).filter((entry) => form.test(entry))
  if (file !== undefined && others.length === 0) return readFile(join(folder, file))
  // `others` leaves out the first match, so two matches give 1 + 1 = 2; without a match `file` is
  // undefined and the count is 0.
  const count = file === undefined ? 0 : others.length + 1
  throw new Error(
    `${folder} holds ${count} files named ${name}-<hash>.wasm where ${APP_NAME} ships one; reinstall ${APP_NAME}`,
  )
}
