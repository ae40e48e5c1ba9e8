/** Catalog fields and action parameters that hold secrets: editors mask them, and no message or output shows them. */
export const CREDENTIAL_FIELDS: ReadonlySet<string> = new Set([
  'accessToken',
  'applePrivateKeyPem',
  'awsSecretAccessKey',
  'clientSecret',
  'encryptionKey',
  'gcpCredentialJson',
  'idToken',
  'oldPassword',
  'password',
  'privateKeyPem',
  'purchaseToken',
  'sharedSecretKey',
  'token',
  'uploadToken',
  // With these, advertising networks sign what they report.
  'eventKey',
  'keys',
])
