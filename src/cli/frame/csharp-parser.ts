import { type CSharpSyntaxReader, createCSharpSyntaxReader } from '#codegen/csharp-reader/syntax-reader.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { Result } from '#core/values/result.ts'
import { loadCSharpGrammarAssets } from '#host/files/csharp-grammar-assets.ts'
import type { CliHost } from './cli-command.ts'
import { CliFailure } from './cli-result.ts'

/** Takes 7 MB: only for commands that generate code. Whoever has it disposes it, also after a failure. */
export async function loadCSharpSyntaxReader({
  applicationRoot,
}: Pick<CliHost, 'applicationRoot'>): Promise<Result<CSharpSyntaxReader, CliFailure>> {
  const unavailable = (what: string) =>
    CliFailure.operation('CLI_CSHARP_PARSER_UNAVAILABLE', `${what} Install the program again.`)
  try {
    const assets = await loadCSharpGrammarAssets({ applicationRoot, packaged: false })
    return Result.mapError(await createCSharpSyntaxReader(assets), ({ message }) =>
      unavailable(`Cannot initialize C# parser: ${message}.`),
    )
  } catch (error) {
    return Result.failure(unavailable(`Cannot load C# parser assets: ${errorText(error)}.`))
  }
}
