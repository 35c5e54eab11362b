/** A page that frames the application could otherwise send it the messages of a host. */
export const pageHeaders = { "Content-Security-Policy": "frame-ancestors 'self'" }
