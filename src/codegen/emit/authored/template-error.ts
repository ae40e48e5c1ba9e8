/** Counted from 1, as editors do. */
export type TemplatePosition = { readonly line: number; readonly column: number }

/** Ends the rendering of one template. */
export class AuthoredTemplateError extends Error {
  override readonly name = 'AuthoredTemplateError'
  readonly position: TemplatePosition | undefined

  constructor(message: string, position?: TemplatePosition) {
    super(message)
    this.position = position
  }
}
