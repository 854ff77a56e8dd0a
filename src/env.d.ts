/// <reference types="vite/client" />

interface ImportMetaEnv {
  /** The server that the app talks to unless the user sets another: "http://<host>:8000". Unset: port 8000 of the host that served the page. */
  readonly VITE_SERVER_ADDRESS?: string
  /** The folder with the update feed and the packages, with a closing "/". Unset: `/app/download/` on that server. */
  readonly VITE_UPDATE_ADDRESS?: string
  /** The map's pictures: "https://<host>/{z}/{x}/{y}.png", their owner's name, and "gcj02" when they are drawn in that system. */
  readonly VITE_MAP_TILES?: string
  readonly VITE_MAP_TILES_CREDIT?: string
  readonly VITE_MAP_TILES_SYSTEM?: 'gcj02' | 'wgs84'
  /** The map application of other devices than Android: an address with {latitude}, {longitude}, {zoom} and {name}. */
  readonly VITE_MAP_LINK?: string
  readonly VITE_MAP_LINK_SYSTEM?: 'gcj02' | 'wgs84'
}
