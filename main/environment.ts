/** What the environment says about this run. Read when asked, so that a test can set it. */
export const isInDevelopment = (environment: NodeJS.ProcessEnv = process.env): boolean => Boolean(environment['HOT']);

export const isInTestEnvironment = (environment: NodeJS.ProcessEnv = process.env): boolean =>
  Boolean(environment['TEST_ENV']);

export const hasDisplay = (): boolean =>
  process.platform !== 'linux' || Boolean(process.env['DISPLAY'] || process.env['WAYLAND_DISPLAY']);

/** What a package does that Node.js will forbid one day matters to its developers, not to a person who models. */
export const setUpWarnings = (): void => {
  if (isInDevelopment()) process.traceDeprecation = true;
  else process.noDeprecation = true;
};

/** Typed paths begin where they were typed, though `npm run cli` goes to the application's folder first. */
export const setUpFolders = (): void => {
  // Windows looks for a program in the folder that it is to work in first: a stranger's repository may hold a "git.exe".
  process.env['NoDefaultCurrentDirectoryInExePath'] = '1';
  const { npm_lifecycle_event: script, INIT_CWD: folder } = process.env;
  if (script === 'cli' && folder) process.chdir(folder);
  // An empty one would bring logs and settings into the present folder.
  if (process.env['HOME'] === '') delete process.env['HOME'];
};
