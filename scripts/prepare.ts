/** Brings everything up to date that is made from the sources: parsers, page, and the browser that shows the page. */
import { buildPage } from './buildPage.ts';
import { buildParsers } from './buildParsers.ts';
import { installBrowser } from './installBrowser.ts';

try {
  installBrowser();
  await Promise.all([buildParsers(), buildPage(), ...(process.argv.includes('--measuring') ? [buildPage('measuring')] : [])]);
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exitCode = 1;
}
