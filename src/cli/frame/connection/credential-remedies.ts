import { assertNever } from '#core/values/invariant.ts'

/** Named on the command line, or the one that the application's data folder keeps. */
export type CredentialFile = { readonly kind: 'file' | 'saved'; readonly filePath: string }

/** Where an email and a password came from. */
export type CredentialSource = CredentialFile | { readonly kind: 'environment' } | { readonly kind: 'prompt' }

/** What to do when the account asks for a one-time code, or did not accept the one that was given. */
export function oneTimeCodeRemedy(source: CredentialSource, codeGiven: boolean): string {
  const instead = codeGiven ? ', in place of the one that was given' : ''
  switch (source.kind) {
    case 'file':
      return `Put the account's current one-time code in ${source.filePath} as "otp"${instead}, then run the command again.`
    case 'environment':
      return `Set KVX_OTP to the account's current one-time code${instead}, then run the command again.`
    case 'saved':
      return (
        `The account asks for a one-time code at each sign-in, which the sign-in saved in ${source.filePath} cannot ` +
        'give. Ask the user to run this command in their own terminal, outside any agent, where it asks for the code.'
      )
    case 'prompt':
      return 'Run the command again and enter the account\'s current one-time code at the "KVX one-time code" prompt.'
    default:
      return assertNever(source)
  }
}

/** What to do when the email and the password were not accepted. */
export function credentialRemedy(source: CredentialSource): string {
  switch (source.kind) {
    case 'file':
      return `Check "email" and "password" in ${source.filePath}, then run the command again.`
    case 'environment':
      return 'Check KVX_EMAIL and KVX_PASSWORD, then run the command again.'
    case 'saved':
      return (
        `The saved sign-in was refused. Write the account's current "email" and "password" into the JSON object in ` +
        `${source.filePath}; then run the command again.`
      )
    case 'prompt':
      return 'Run the command again and enter the email and password of the KVX account.'
    default:
      return assertNever(source)
  }
}
