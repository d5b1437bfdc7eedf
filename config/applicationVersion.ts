import application from '../package.json' with { type: 'json' };

/** "6.3.0", without what a build adds. Files and workbooks are stamped with it. */
export const applicationVersion = application.version.replace(/[-+].*/, '');
