/*
 * Describes the calls of both services as data: method, path, fields and the class that reads the
 * answer. The service client turns a row into a function, fills the braces of the path from the
 * request, and sends the fields as query or body depending on the method. The types follow from
 * the same rows, so the names in a path and in the field lists become the properties a caller may
 * pass. A new call thus needs a row here and a line in its client class.
 */
import {
  DescribeEventsResult,
  DescribeOutputsResult,
  DescribeProjectsResult,
  DescribeResourcesResult,
  DescribeStacksResult,
  GetOutputResult,
  GetProjectResult,
  GetProjectTokenResult,
  GetStackResult,
  GetStackStatusResult,
  OtherResult,
  SignInResult,
} from './service-results.ts'

/**
 * Also decides where the fields go, so changing the method of a row moves its data between query
 * and body.
 */
type Method = 'GET' | 'POST' | 'PUT' | 'DELETE'

/** Where a template is checked out from a repository; its members travel as they are. */
type CheckoutSetting = Readonly<Record<string, unknown>>

/**
 * Everything but these two names is text. In a query the client turns numbers into text as well,
 * so a limit of 30 is sent as "30".
 */
type FieldValue<Field> = Field extends 'limit' ? number : Field extends 'checkoutSetting' ? CheckoutSetting : string

/** Request of an operation: every field may be absent, and the backend decides what that means. */
export type ServiceRequest<Field extends string> = {
  /**
   * Becomes a header for every operation, so no row lists it.
   */
  readonly requestId?: string
  /**
   * Goes with every operation too: null in a body when absent, but left out of a query.
   */
  readonly contextStack?: string
} & { readonly [Name in Field]?: FieldValue<Name> }

/** `Field` names all that a request may carry: the parameters of the path, the fields and the extra headers. */
export type Operation<Field extends string, Result> = {
  /**
   * GET and DELETE send a query, POST and PUT a body.
   */
  readonly method: Method
  /** Parameters stand in braces. */
  readonly path: string
  /** Sent in the query (GET, DELETE) or the body (POST, PUT), in this order. */
  readonly fields: readonly Field[]
  /**
   * The client knows the header for each of these names from a table of its own; a name that is
   * not in that table is dropped without an error.
   */
  readonly headerFields: readonly Field[]
  /**
   * Gets the answer as it came from `request`, so it alone gives the data its type.
   */
  readonly result: { fromDict(answer: unknown): Result }
}

/**
 * Takes the names out of the braces one after the other: "/stack/{stackName}/event/{eventName}"
 * gives "stackName" | "eventName". A path without braces gives never, which adds nothing to the
 * union.
 */
type PathParameter<Path extends string> = Path extends `${string}{${infer Name}}${infer Rest}`
  ? Name | PathParameter<Rest>
  : never

/**
 * The constant type keeps the literal names; as a plain string array, rows using it would accept
 * any property. On the first page the absent token is sent as the text "null".
 */
const PAGE = ['pageToken', 'limit'] as const
/**
 * Either way of passing a template has its field, and the one not used is sent as null.
 */
const TEMPLATE = ['mode', 'template', 'uploadToken'] as const
/**
 * For calls whose only field is the account token.
 */
const ACCOUNT = ['accountToken'] as const

/**
 * Several rows share a path and differ by method alone: on "/stack/{stackName}" GET reads, PUT
 * updates, POST makes a change set and DELETE deletes. For example, `describeEvents` with the
 * stack "a" and a limit of 30 asks for "/stack/a/event" with the query pageToken "null" and limit
 * "30".
 */
export const DEPLOY_OPERATIONS = {
  describeStacks: operation('GET', '/stack', ['namePrefix', ...PAGE], DescribeStacksResult),
  preCreateStack: operation('POST', '/stack/pre', [], OtherResult),
  createStack: operation('POST', '/stack', ['name', 'description', ...TEMPLATE], OtherResult),
  createStackFromGitHub: operation(
    'POST',
    '/stack/from_git_hub',
    ['name', 'description', 'checkoutSetting'],
    OtherResult,
  ),
  preValidate: operation('POST', '/stack/validate/pre', [], OtherResult),
  validate: operation('POST', '/stack/validate', TEMPLATE, OtherResult),
  getStackStatus: operation('GET', '/stack/{stackName}/status', [], GetStackStatusResult),
  getStack: operation('GET', '/stack/{stackName}', [], GetStackResult),
  preUpdateStack: operation('PUT', '/stack/{stackName}/pre', [], OtherResult),
  updateStack: operation('PUT', '/stack/{stackName}', ['description', ...TEMPLATE], OtherResult),
  preChangeSet: operation('POST', '/stack/{stackName}/pre', [], OtherResult),
  changeSet: operation('POST', '/stack/{stackName}', TEMPLATE, OtherResult),
  updateStackFromGitHub: operation(
    'PUT',
    '/stack/{stackName}/from_git_hub',
    ['description', 'checkoutSetting'],
    OtherResult,
  ),
  deleteStack: operation('DELETE', '/stack/{stackName}', [], OtherResult),
  forceDeleteStack: operation('DELETE', '/stack/{stackName}/force', [], OtherResult),
  deleteStackResources: operation('DELETE', '/stack/{stackName}/resources', [], OtherResult),
  deleteStackEntity: operation('DELETE', '/stack/{stackName}/entity', [], OtherResult),
  getServiceVersion: operation('GET', '/system/version', [], OtherResult),
  describeResources: operation('GET', '/stack/{stackName}/resource', PAGE, DescribeResourcesResult),
  getResource: operation('GET', '/stack/{stackName}/resource/{resourceName}', [], OtherResult),
  describeEvents: operation('GET', '/stack/{stackName}/event', PAGE, DescribeEventsResult),
  getEvent: operation('GET', '/stack/{stackName}/event/{eventName}', [], OtherResult),
  describeOutputs: operation('GET', '/stack/{stackName}/output', PAGE, DescribeOutputsResult),
  getOutput: operation('GET', '/stack/{stackName}/output/{outputName}', [], GetOutputResult),
}

/**
 * Shared by creating and updating an account, so a field added here is sent by both.
 */
const ACCOUNT_PROFILE = ['email', 'fullName', 'companyName', 'password'] as const
/**
 * Prefix without braces: the parameters of a row come from what is appended to it.
 */
const OWN_PROJECT = '/account/me/project'
/**
 * Used as it stands for listing and creating, and with a name appended for a single method.
 */
const OWN_BILLING = '/account/me/billingMethod'

/**
 * The account token is an ordinary field here, in the query for GET and DELETE and in the body
 * otherwise, apart from the authorisation header. Rows without it, such as those on progress, rely
 * on that header alone. `regionName` is a parameter of the path and independent of the session's
 * region, which only selects the host.
 */
export const PROJECT_OPERATIONS = {
  createAccount: operation('POST', '/account', [...ACCOUNT_PROFILE, 'lang'], OtherResult),
  verify: operation('POST', '/account/verify', ['verifyToken'], OtherResult),
  signIn: operation('POST', '/account/signIn', ['email', 'password', 'otp'], SignInResult),
  forget: operation('POST', '/account/forget', ['email', 'lang'], OtherResult),
  issuePassword: operation('POST', '/account/password/issue', ['issuePasswordToken'], OtherResult),
  updateAccount: operation('PUT', '/account', [...ACCOUNT_PROFILE, 'accountToken'], OtherResult),
  enableMfa: operation('POST', '/account/mfa', ACCOUNT, OtherResult),
  challengeMfa: operation('POST', '/account/mfa/challenge', ['accountToken', 'passcode'], OtherResult),
  disableMfa: operation('DELETE', '/account/mfa', ACCOUNT, OtherResult),
  deleteAccount: operation('DELETE', '/account', ACCOUNT, OtherResult),
  getServiceVersion: operation('GET', '/system/version', [], OtherResult),
  describeProjects: operation('GET', OWN_PROJECT, ['accountToken', ...PAGE], DescribeProjectsResult),
  getProject: operation('GET', `${OWN_PROJECT}/{projectName}`, ACCOUNT, GetProjectResult),
  getProjectToken: operation('POST', '/project/{projectName}/projectToken', ACCOUNT, GetProjectTokenResult),
  activateRegion: operation('PUT', `${OWN_PROJECT}/{projectName}/region/{regionName}/activate`, ACCOUNT, OtherResult),
  waitActivateRegion: operation('PUT', '/system/{ownerId}/project/region/{regionName}/activate/wait', [], OtherResult),
  deleteProject: operation('DELETE', `${OWN_PROJECT}/{projectName}`, ACCOUNT, OtherResult),
  describeBillingMethods: operation('GET', OWN_BILLING, ['accountToken', ...PAGE], OtherResult),
  createBillingMethod: operation(
    'POST',
    OWN_BILLING,
    ['accountToken', 'description', 'methodType', 'cardCustomerId', 'partnerId'],
    OtherResult,
  ),
  getBillingMethod: operation('GET', `${OWN_BILLING}/{billingMethodName}`, ACCOUNT, OtherResult),
  updateBillingMethod: operation(
    'PUT',
    `${OWN_BILLING}/{billingMethodName}`,
    ['accountToken', 'description'],
    OtherResult,
  ),
  deleteBillingMethod: operation('DELETE', `${OWN_BILLING}/{billingMethodName}`, ACCOUNT, OtherResult),
  describeReceipts: operation('GET', '/account/me/receipt', ['accountToken', ...PAGE], OtherResult),
  describeDumpProgresses: operation('GET', `${OWN_PROJECT}/dump/progress`, PAGE, OtherResult),
  getDumpProgress: operation('GET', `${OWN_PROJECT}/dump/progress/{transactionId}`, [], OtherResult),
  archiveDumpUserData: operation(
    'POST',
    '/system/{ownerId}/project/dump/progress/{transactionId}/archive',
    [],
    OtherResult,
  ),
  dumpUserData: playerDataOperation(`${OWN_PROJECT}/dump/{userId}`, []),
  getDumpUserData: operation('GET', `${OWN_PROJECT}/dump/{transactionId}`, [], OtherResult),
  describeCleanProgresses: operation('GET', `${OWN_PROJECT}/clean/progress`, PAGE, OtherResult),
  getCleanProgress: operation('GET', `${OWN_PROJECT}/clean/progress/{transactionId}`, [], OtherResult),
  cleanUserData: playerDataOperation(`${OWN_PROJECT}/clean/{userId}`, []),
  describeImportProgresses: operation('GET', `${OWN_PROJECT}/import/progress`, PAGE, OtherResult),
  getImportProgress: operation('GET', `${OWN_PROJECT}/import/progress/{transactionId}`, [], OtherResult),
  prepareImportUserData: playerDataOperation(`${OWN_PROJECT}/import/{userId}/prepare`, []),
  importUserData: playerDataOperation(`${OWN_PROJECT}/import/{userId}`, ['uploadToken']),
  describeImportErrorLogs: operation('GET', `${OWN_PROJECT}/import/progress/{transactionId}/log`, PAGE, OtherResult),
  getImportErrorLog: operation(
    'GET',
    `${OWN_PROJECT}/import/progress/{transactionId}/log/{errorLogName}`,
    [],
    OtherResult,
  ),
}

/**
 * Adds the names in the path to those of the fields, so the row of `updateStack` accepts
 * `stackName` next to `description`, `mode`, `template` and `uploadToken`. The const parameter
 * keeps the path as a literal type, which the extraction of names depends on.
 */
function operation<const Path extends string, Field extends string, Result>(
  method: Method,
  path: Path,
  fields: readonly Field[],
  result: { fromDict(answer: unknown): Result },
): Operation<Field | PathParameter<Path>, Result> {
  // Names from the path are not added to `fields` at run time, or they would be sent a second time
  // in the query or body.
  return { method, path, fields, headerFields: [], result }
}

/** Changes a player's stored data, so the backend must recognise a repeated request. */
function playerDataOperation<const Path extends string, Field extends string>(path: Path, fields: readonly Field[]) {
  // The type arguments are written out because the two header names occur in neither the path nor
  // the fields, and callers could not pass them otherwise. `headerFields` must come after the
  // spread, which brings an empty list that would replace it.
  return {
    ...operation<Path, Field | 'duplicationAvoider' | 'timeOffsetToken', OtherResult>(
      'POST',
      path,
      fields,
      OtherResult,
    ),
    headerFields: ['duplicationAvoider', 'timeOffsetToken'] as const,
  }
}
