/** What the development server of the app leaves to the backend. */
export default {
  '^/(accounts|documents|files|functions|go|library/documents|outbox|push)': { target: process.env.BACKEND, ws: true },
};
