import application from '../package.json' with { type: 'json' };

/** "6.3.0", without the additions of a build. Files and workbooks contain it. */
export const applicationVersion = application.version.replace(/[-+].*/, '');
