/*
 * Offers the rows of the project table as methods, which share URL building, headers and parsing
 * with the deploy client through the base class. Data of a call goes from its request object into
 * path, query, body or extra headers as the row says, and the answer goes through the row's result
 * class. The static endpoint belongs to this class alone, so replacing it leaves deploy clients
 * where they were.
 */
import { ServiceClient, type ServiceSession } from './service-client.ts'
import { PROJECT_OPERATIONS } from './service-requests.ts'

/** Client of the project service: accounts, projects, billing, and the stored data of players. */
export class ProjectRestClient extends ServiceClient {
  /** Endpoint of all clients of this service, in place of the one in the settings. */
  static ENDPOINT_HOST: string | undefined

  /**
   * Puts "project" where the endpoint has {service}.
   */
  constructor(session: ServiceSession) {
    super(session, 'project')
  }

  /**
   * Evaluated for each request; the settings count again as soon as the static field is undefined.
   */
  override get endpoint(): string {
    return ProjectRestClient.ENDPOINT_HOST ?? super.endpoint
  }

  readonly createAccount = this.operation(PROJECT_OPERATIONS.createAccount)
  readonly verify = this.operation(PROJECT_OPERATIONS.verify)
  /**
   * Sent with the session's authorised headers like every other call, so the session must be able
   * to create them even before anybody has signed in.
   */
  readonly signIn = this.operation(PROJECT_OPERATIONS.signIn)
  readonly forget = this.operation(PROJECT_OPERATIONS.forget)
  readonly issuePassword = this.operation(PROJECT_OPERATIONS.issuePassword)
  /**
   * Fields left out travel as null in the body; none is dropped.
   */
  readonly updateAccount = this.operation(PROJECT_OPERATIONS.updateAccount)
  readonly enableMfa = this.operation(PROJECT_OPERATIONS.enableMfa)
  readonly challengeMfa = this.operation(PROJECT_OPERATIONS.challengeMfa)
  readonly disableMfa = this.operation(PROJECT_OPERATIONS.disableMfa)
  readonly deleteAccount = this.operation(PROJECT_OPERATIONS.deleteAccount)
  readonly getServiceVersion = this.operation(PROJECT_OPERATIONS.getServiceVersion)
  readonly describeProjects = this.operation(PROJECT_OPERATIONS.describeProjects)
  readonly getProject = this.operation(PROJECT_OPERATIONS.getProject)
  /**
   * The account token goes in the body here, as this is a POST; `getProject` sends it in the
   * query.
   */
  readonly getProjectToken = this.operation(PROJECT_OPERATIONS.getProjectToken)
  readonly activateRegion = this.operation(PROJECT_OPERATIONS.activateRegion)
  /**
   * Names the owner in the path and has no field for an account token.
   */
  readonly waitActivateRegion = this.operation(PROJECT_OPERATIONS.waitActivateRegion)
  readonly deleteProject = this.operation(PROJECT_OPERATIONS.deleteProject)
  readonly describeBillingMethods = this.operation(PROJECT_OPERATIONS.describeBillingMethods)
  readonly createBillingMethod = this.operation(PROJECT_OPERATIONS.createBillingMethod)
  readonly getBillingMethod = this.operation(PROJECT_OPERATIONS.getBillingMethod)
  readonly updateBillingMethod = this.operation(PROJECT_OPERATIONS.updateBillingMethod)
  readonly deleteBillingMethod = this.operation(PROJECT_OPERATIONS.deleteBillingMethod)
  readonly describeReceipts = this.operation(PROJECT_OPERATIONS.describeReceipts)
  readonly describeDumpProgresses = this.operation(PROJECT_OPERATIONS.describeDumpProgresses)
  readonly getDumpProgress = this.operation(PROJECT_OPERATIONS.getDumpProgress)
  readonly archiveDumpUserData = this.operation(PROJECT_OPERATIONS.archiveDumpUserData)
  /**
   * The request's `duplicationAvoider` and `timeOffsetToken` become headers, not members of the
   * body.
   */
  readonly dumpUserData = this.operation(PROJECT_OPERATIONS.dumpUserData)
  /**
   * Has the same path shape as `dumpUserData`, but takes a transaction where that one takes a
   * user.
   */
  readonly getDumpUserData = this.operation(PROJECT_OPERATIONS.getDumpUserData)
  readonly describeCleanProgresses = this.operation(PROJECT_OPERATIONS.describeCleanProgresses)
  readonly getCleanProgress = this.operation(PROJECT_OPERATIONS.getCleanProgress)
  readonly cleanUserData = this.operation(PROJECT_OPERATIONS.cleanUserData)
  readonly describeImportProgresses = this.operation(PROJECT_OPERATIONS.describeImportProgresses)
  readonly getImportProgress = this.operation(PROJECT_OPERATIONS.getImportProgress)
  readonly prepareImportUserData = this.operation(PROJECT_OPERATIONS.prepareImportUserData)
  readonly importUserData = this.operation(PROJECT_OPERATIONS.importUserData)
  readonly describeImportErrorLogs = this.operation(PROJECT_OPERATIONS.describeImportErrorLogs)
  readonly getImportErrorLog = this.operation(PROJECT_OPERATIONS.getImportErrorLog)
}
