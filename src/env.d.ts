/// <reference types="vite/client" />

interface ImportMetaEnv {
  /** The server that the app talks to unless the user sets another: "http://<host>:8000". Unset: port 8000 of the host that served the page. */
  readonly VITE_SERVER_ADDRESS?: string
}
