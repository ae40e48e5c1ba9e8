/*
 * Hands a page's decision about closing to the window that sent it.
 */
import type { ChannelHandler } from './channel-registry.ts'

export const respondToAppClose: ChannelHandler<'respondToAppClose'> = ({ requestId, decision }, { window }) =>
  window.answerClose(requestId, decision)
