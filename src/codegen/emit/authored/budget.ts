import { AuthoredTemplateError } from './template-error.ts'
import { positionOf, type TemplateNode } from './template-nodes.ts'

const MAX_RENDER_STEPS = 1_000_000
/** Of all texts that a template makes on the way, since each takes memory. */
const MAX_TEXT_LENGTH = 2_000_000

/** Templates come with packages of others; none may hold up the window or fill its memory. */
export class RenderBudget {
  #remainingSteps = MAX_RENDER_STEPS
  #textLength = 0

  takeStep(node: TemplateNode): void {
    this.#remainingSteps -= 1
    if (this.#remainingSteps < 0) {
      throw new AuthoredTemplateError(`the template takes more than ${MAX_RENDER_STEPS} steps`, positionOf(node))
    }
  }

  /** Asked before the text is made, where its length is known. */
  takeText(length: number, node: TemplateNode): void {
    this.#textLength += length
    if (this.#textLength > MAX_TEXT_LENGTH) {
      throw new AuthoredTemplateError(`the template makes more than ${MAX_TEXT_LENGTH} characters`, positionOf(node))
    }
  }

  /** The same text, counted. */
  made(text: string, node: TemplateNode): string {
    this.takeText(text.length, node)
    return text
  }
}
