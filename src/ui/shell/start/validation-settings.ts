import { config } from 'zod/v4/core'

// Checks made from text are quicker, but the page's security policy forbids them, and finding that out takes longer
// than they would save. Stands before everything that declares a form.
config({ jitless: true })
