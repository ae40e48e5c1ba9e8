import type { Catalog } from '#core/catalog/catalog.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import {
  cachedComputeWeakChain,
  entryOfWeakChain,
  recentVariant,
  WeakChainCache,
} from '#core/values/collections/identity-cache.ts'
import type { CompiledSnapshots } from './compiled-snapshot.ts'
import { type Compilation, enrichCompilation } from './enrichment.ts'

/** One of the packages that decide how the types of a package are enriched. */
export type CompilationInput = {
  readonly key: 'package' | 'circle' | 'dependency'
  readonly pkg: PackageStructure
  /** What the package gives: its compiled types, enriched ones for a dependency. */
  readonly contribution: CompiledSnapshots
}

/** A chain of inputs as one object, which equal chains share. */
type InternedInputs = CompilationInput & { readonly tail: InternedInputs | typeof NO_INPUTS }

const NO_INPUTS = {}

/** A node lives as long as all the objects in its chain do. */
export class CompilationInputInterner {
  readonly #nodes = new WeakChainCache<InternedInputs>()

  intern(chain: readonly CompilationInput[]): InternedInputs | typeof NO_INPUTS {
    return chain.reduceRight<InternedInputs | typeof NO_INPUTS>(
      (tail, input) =>
        cachedComputeWeakChain(this.#nodes, [input.pkg, input.contribution, tail], input.key, () => ({
          ...input,
          tail,
        })),
      NO_INPUTS,
    )
  }
}

type EnrichmentVariant = {
  /** Weak, or each revision of a project would keep the one before it. The interner keeps the chain itself. */
  readonly inputIdentity: WeakRef<object>
  readonly result: CompiledSnapshots
}

/** Drafts, previews and undo alternate between few states. */
const MAX_VARIANTS_PER_PACKAGE = 8

/** Stands for the catalog in keys of caches while there is none. */
export const NO_CATALOG = {}

/** The enriched types of packages, computed once for the same types, catalog and inputs. */
export class SharedEnrichmentCache {
  readonly #variants = new WeakChainCache<EnrichmentVariant[]>()

  getOrEnrich(
    compilation: Compilation,
    catalog: Catalog | undefined,
    inputIdentity: InternedInputs | typeof NO_INPUTS,
  ): EnrichmentVariant {
    return recentVariant({
      variants: entryOfWeakChain(this.#variants, [compilation.compiled, catalog ?? NO_CATALOG], '', () => []),
      limit: MAX_VARIANTS_PER_PACKAGE,
      matches: (variant) => variant.inputIdentity.deref() === inputIdentity,
      compute: () => ({
        inputIdentity: new WeakRef(inputIdentity),
        result: enrichCompilation(compilation, catalog),
      }),
    })
  }
}
