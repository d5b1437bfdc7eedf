/** What the environment says about this run. Read when asked, so that a test can set it. */
export const isInDevelopment = (environment: NodeJS.ProcessEnv = process.env): boolean => Boolean(environment['HOT']);

export const isInTestEnvironment = (environment: NodeJS.ProcessEnv = process.env): boolean => Boolean(environment['TEST_ENV']);
