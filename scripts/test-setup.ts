// Unit tests run without a browser: give the storage layer a database in memory.
import 'fake-indexeddb/auto'
