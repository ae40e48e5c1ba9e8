/**
 * Holds the application's names and version; a test compares the version with package.json.
 */
export const APP_NAME = 'KVX Varn'
export const APP_VERSION = '2026.11.20'
export const COMMAND_NAME = 'kvxvarn'
