/**
 * Makes the pages that the browser shows when a sign-in comes back. Both page functions fill the
 * same template, while the two texts also serve bare, as the plain answers of a sign-in that
 * brings no pages of its own. What the provider reported goes into the listener's rejection, not
 * into the page.
 */
export const successText = 'Your identity was confirmed. You can close this tab now and go back to Quorvelan.';
export const errorText = 'Auth error has occurred. Close this tab and go back to Quorvelan for more details';

export const getErrorHtml = (): string =>
  getBaseHtml({ title: 'Authentication Error', headerColor: '#f44336', message: errorText });

export const getSuccessHtml = (autoClose: boolean): string =>
  getBaseHtml({
    title: 'Authentication Successful',
    headerColor: '#2e7d32',
    message: successText,
    additionalContent: autoClose ? countdown : '',
  });

/**
 * Browsers make the element with the id "left" a global variable, and the comparison and the
 * decrement turn its text into a number. From 5, four ticks count down to 1, and the fifth calls
 * close().
 */
const countdown = `<p class="countdown">This tab closes in <span id="left">5</span></p>
<script>setInterval(() => (left.textContent > 1 ? left.textContent-- : close()), 1000);</script>`;

/**
 * The template inserts these values unescaped, so markup in them takes effect, as the countdown
 * needs.
 */
interface Page {
  readonly title: string;
  readonly headerColor: string;
  readonly message: string;
  readonly additionalContent?: string;
}

/** Creates the HTML. It must not contain anything from the request. */
const getBaseHtml = ({ title, headerColor, message, additionalContent = '' }: Page): string => `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${title}</title>
<style>
body { display: grid; place-items: center; min-height: 100vh; margin: 0; background: #f5f5f5; font: 16px/1.5 system-ui, sans-serif; }
main { box-sizing: border-box; max-width: 500px; padding: 40px; border-radius: 8px; background: white; box-shadow: 0 2px 10px #0002; text-align: center; }
svg { width: 80px; }
h1 { color: ${headerColor}; font-size: 24px; }
.countdown { margin-top: 20px; font-weight: bold; }
</style>
</head>
<body>
<main>
<svg role="img" aria-label="Quorvelan Logo" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round"><circle cx="8" cy="12" r="6"/><path d="M14 12h8.5M14 12l8.5-6M14 12l8.5 6"/></svg>
<h1>${title}</h1>
<p>${message}</p>
${additionalContent}
</main>
</body>
</html>`;
