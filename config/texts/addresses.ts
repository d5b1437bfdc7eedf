/**
 * Addresses in texts. The publisher sets the first five: while one is empty, texts contain its words without a link,
 * and its help buttons and menu entries are hidden.
 */

/** The online help, without a slash at its end. */
const helpSite: string = '';

/** The e-mail address of support. */
const supportAddress: string = '';

/** The account on the code host whose releases hold the plugins. */
const pluginSite: string = '';

/** The product's own page. */
export const website: string = '';

/**
 * An address that returns the newest release as JSON: `{ "version": "1.4.0", "url": "https://…" }`, with the download
 * page as `url`.
 */
export const latestRelease: string = '';

export const azureBranchPolicies = 'https://learn.microsoft.com/azure/devops/repos/git/branch-policies';
export const collibraDocumentation = 'https://productresources.collibra.com/docs/collibra/latest/';
export const gitAddressHelp = 'https://git-scm.com/docs/git-clone#_git_urls';
export const markdownHelp = 'https://commonmark.org/help/';
export const mermaidDocumentation = 'https://mermaid.js.org/syntax/entityRelationshipDiagram.html';

/** The address of a page of the online help, or an empty text. */
export const helpPage = (page: string): string => (helpSite ? `${helpSite}/${page}` : '');

/** A link in a formatted text. */
export const link = (address: string, title: string): string =>
  address ? `<a href="${address}" target="_blank">${title}</a>` : title;

export const helpLink = (page: string, title: string): string => link(helpPage(page), title);
export const pluginSiteLink = (title: string): string => link(pluginSite, title);
export const supportLink = (title: string): string => link(supportMailAddress, title);

export const supportMailAddress = supportAddress && `mailto:${supportAddress}`;
