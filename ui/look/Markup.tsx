import purify from 'dompurify';
import { useMemo, type MouseEvent } from 'react';

/**
 * Formatted text from a model, a plugin or the network. It runs nothing, loads nothing, and stays in its box. Its links
 * lead out of the application, to one of its headings, or nowhere.
 */
export const Markup = ({ html, className }: { readonly html: string; readonly className?: string }) => {
  const clean = useMemo(() => toHarmless(html), [html]);
  return (
    <span
      className={className}
      onClick={scrollToHeading}
      onAuxClick={scrollToHeading}
      dangerouslySetInnerHTML={{ __html: clean }}
    />
  );
};

/** Scrolls to the heading. As an address, the link would open the page a second time. */
const scrollToHeading = (event: MouseEvent<HTMLElement>): void => {
  const link = (event.target as Element).closest('a[href^="#"]');
  if (!link) return;
  event.preventDefault();
  const headings = [...event.currentTarget.querySelectorAll('h1, h2, h3, h4, h5, h6')];
  headings.find(({ textContent }) => toAnchor(textContent) === link.getAttribute('href'))?.scrollIntoView();
};

/** The anchor as hosting providers name it: "What’s open?" is "#whats-open". */
const toAnchor = (heading: string): string =>
  `#${encodeURI(
    heading
      .trim()
      .toLowerCase()
      .replace(/[^\p{L}\p{N}\s_-]/gu, '')
      .replace(/\s/g, '-'),
  )}`;

const allowed = {
  ALLOWED_TAGS: `p div span br hr h1 h2 h3 h4 h5 h6 blockquote pre details summary a img b strong i em u s del
    ins mark small sub sup code kbd ul ol li dl dt dd table caption thead tbody tfoot tr th td`.split(/\s+/),
  ALLOWED_ATTR: ['href', 'src', 'alt', 'title', 'class', 'align', 'colspan', 'rowspan', 'start', 'width'],
  ALLOWED_URI_REGEXP: /^(?:(?:https?|mailto|file):|[^:]*$)/i,
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
};

export const toHarmless = (html: string): string => {
  // These elements belong to a document that loads nothing.
  const body = purify.sanitize(html, { ...allowed, RETURN_DOM: true }) as HTMLElement;

  // Fetching a picture would tell its server who reads the text, and when. The person may follow its address.
  for (const picture of body.querySelectorAll('img:not([src^="data:image/"])')) {
    const address = picture.getAttribute('src') ?? '';
    const link = body.ownerDocument.createElement('a');
    link.setAttribute('href', address);
    link.textContent = picture.getAttribute('alt') || address;
    picture.replaceWith(picture.closest('a') ? link.textContent : link);
  }
  for (const link of body.querySelectorAll('a')) {
    const address = link.getAttribute('href') ?? '';
    if (/^(https?:\/\/|mailto:|file:\/\/\/)/i.test(address)) link.target = '_blank';
    else if (!address.startsWith('#')) link.removeAttribute('href');
  }
  // With the window's own classes, a text could pose as a part of it.
  for (const element of body.querySelectorAll('[class]:not([class="bold-text"])')) element.removeAttribute('class');
  return body.innerHTML;
};
