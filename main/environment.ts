/** Facts that are read from the environment when needed, so that tests can change it. */
export const isInDevelopment = (environment: NodeJS.ProcessEnv = process.env): boolean => Boolean(environment['HOT']);

export const isInTestEnvironment = (environment: NodeJS.ProcessEnv = process.env): boolean =>
  Boolean(environment['TEST_ENV']);

export const hasDisplay = (): boolean =>
  process.platform !== 'linux' || Boolean(process.env['DISPLAY'] || process.env['WAYLAND_DISPLAY']);

/** Hides warnings about deprecated functions in packages: only developers can do something about them. */
export const setUpWarnings = (): void => {
  if (isInDevelopment()) process.traceDeprecation = true;
  else process.noDeprecation = true;
};

/**
 * Resolves typed paths from the folder where the person typed them, although `npm run cli` changes into the
 * application's folder.
 */
export const setUpFolders = (): void => {
  // By default, Windows looks for a program in the current folder first, and a foreign repository may contain a
  // "git.exe".
  process.env['NoDefaultCurrentDirectoryInExePath'] = '1';
  const { npm_lifecycle_event: script, INIT_CWD: folder } = process.env;
  if (script === 'cli' && folder) process.chdir(folder);
  // With an empty HOME, logs and settings would be written into the current folder.
  if (process.env['HOME'] === '') delete process.env['HOME'];
};
