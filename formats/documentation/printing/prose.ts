import { Marked, type MarkedToken, type Token } from 'marked';
import { escapeHtml } from '../../../common/escape.ts';

// People write descriptions in Markdown, and a model may come from elsewhere. Emphasis, lists, tables and links to the
// web are kept. HTML is shown as plain text, and images become links, so that nothing is loaded. A single line break is a
// blank, since comments in scripts are wrapped by hand; an empty line begins a paragraph.

/** For the text of an element, where quotes don't have to be escaped: scripts and schemas are full of them. */
export const escapeText = (text: string): string => (/[&<>]/.test(text) ? escapeHtml(text) : text);

/**
 * Escapes a single line, also for a cell, so that it has no formatting. An underscore within a word doesn't need it.
 */
export const escapeMarkdown = (text: string): string =>
  text
    .replace(/[\\`*[\]|~$]|(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])|^[#+=-]|#$|(?<=^\d+)[.)](?= )/gu, '\\$&')
    // Text that looks like an address would become a link.
    .replace(/:(?=\/\/)|(?<=www)\.|@/gi, '\\$&')
    .replace(/&(?=#?\w+;)/g, '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replace(/\r\n?|\n/g, '<br>');

/** Most descriptions are a single sentence, and need no parser. */
const isPlain = (text: string): boolean => /^[\p{L}][\p{L}\p{N} ,.;'"()?!/%-]*$/u.test(text);

const toWebAddress = (address: string): string | undefined => {
  const url = URL.parse(address);
  return url && ['http:', 'https:', 'mailto:'].includes(url.protocol) ? url.href : undefined;
};

const toLink = (address: string, html: string): string => {
  const href = toWebAddress(address);
  return href ? `<a href="${escapeHtml(href)}" rel="noreferrer">${html}</a>` : html;
};

const parser = new Marked({
  tokenizer: { html: () => undefined, tag: () => undefined },
  renderer: {
    link(this, { href, tokens }) {
      return toLink(href, this.parser.parseInline(tokens));
    },
    image: ({ href, text }) => toLink(href, escapeHtml(text || href)),
    // Headings in descriptions would mix with those of the document.
    heading(this, { tokens }) {
      return `<p><strong>${this.parser.parseInline(tokens)}</strong></p>`;
    },
  },
});

export const proseToHtml = (markdown: string): string =>
  isPlain(markdown) ? `<p>${escapeHtml(markdown)}</p>` : parser.parse(markdown, { async: false }).trim();

export const proseToMarkdown = (markdown: string, place: 'page' | 'cell'): string => {
  if (isPlain(markdown)) return markdown;
  const text = printBlocks(parser.lexer(markdown), place);
  return place === 'cell' ? text.replace(/\n+/g, '<br>') : text;
};

/** A fence that is longer than any in the text, so that the text can't end it. */
export const fence = (text: string, language = ''): string => {
  const longest = (text.match(/`+/g) ?? []).reduce((most, { length }) => Math.max(most, length), 2);
  const marks = '`'.repeat(longest + 1);
  return `${marks}${language.replace(/\W/g, '')}\n${text.trimEnd()}\n${marks}`;
};

const printBlocks = (tokens: readonly Token[], place: 'page' | 'cell', gap = '\n\n'): string =>
  tokens
    .map((token) => printToken(token as MarkedToken, place))
    .filter(Boolean)
    .join(gap);

const printToken = (token: MarkedToken, place: 'page' | 'cell'): string => {
  const inner = (tokens: readonly Token[]) => printBlocks(tokens, place, '');
  const link = (address: string, text: string): string => {
    const href = toWebAddress(address)?.replace(/[()|\\<> `]/g, (letter) => `%${letter.charCodeAt(0).toString(16)}`);
    return href ? `[${text}](${href})` : text;
  };
  switch (token.type) {
    case 'space':
    case 'def':
    case 'hr':
      return '';
    case 'br':
      return '<br>';
    case 'paragraph':
      return inner(token.tokens);
    case 'text':
      // Behind an exclamation mark, a link would become an image.
      return token.tokens
        ? inner(token.tokens)
        : escapeMarkdown(token.text.replace(/\s*\n\s*/g, ' ')).replace(/!$/, '\\!');
    case 'escape':
      return `&#${token.text.charCodeAt(0)};`;
    case 'heading':
    case 'strong':
      return `**${inner(token.tokens)}**`;
    case 'em':
      return `*${inner(token.tokens)}*`;
    case 'del':
      return `~~${inner(token.tokens)}~~`;
    case 'link':
      return link(token.href, inner(token.tokens));
    case 'image':
      return link(token.href, escapeMarkdown(token.text || token.href));
    case 'codespan':
      return toCodeSpan(token.text);
    case 'code':
      return place === 'cell' ? toCodeSpan(token.text) : fence(token.text, token.lang);
    case 'blockquote':
      return printBlocks(token.tokens, place).replace(/^/gm, place === 'cell' ? '' : '> ');
    case 'list':
      return token.items
        .map(({ tokens }, index) => {
          const mark = token.ordered ? `${index + 1}. ` : '- ';
          return mark + printBlocks(tokens, place, '\n').replace(/\r\n?|\n/g, `\n${' '.repeat(mark.length)}`);
        })
        .join('\n');
    case 'table': {
      const rows = [token.header, ...token.rows].map((cells) => cells.map(({ tokens }) => inner(tokens)));
      return place === 'cell' ? rows.map((cells) => cells.join(' · ')).join('\n') : toMarkdownTable(rows);
    }
    default:
      return escapeMarkdown(token.raw);
  }
};

/** Nothing can be escaped between backticks, but a bar would still end a cell. */
export const toCodeSpan = (code: string): string =>
  /[`|<\r\n]/.test(code) ? `<code>${escapeMarkdown(code)}</code>` : `\`${code}\``;

/** The first row is the header. */
export const toMarkdownTable = ([head = [], ...rows]: readonly (readonly string[])[]): string =>
  [head, head.map(() => '---'), ...rows].map((cells) => `| ${cells.join(' | ')} |`).join('\n');
