const escapes: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

/** A text as it is written in HTML. */
export const escapeHtml = (text = ''): string => text.replace(/[&<>"']/g, (sign) => escapes[sign]!)
