/** What the parser of templates gives; the types of the package describe only its own evaluator. */
declare module 'nunjucks' {
  const nunjucks: {
    readonly parser: {
      /** Throws what it cannot read. */
      readonly parse: (
        source: string,
        extensions: readonly [],
        options: { readonly lstripBlocks: boolean; readonly trimBlocks: boolean },
      ) => unknown
    }
  }
  export default nunjucks
}
