// Lets a test in Node import the page's clients: the client library asks for a WebSocket class, which Node 20 lacks.
if (!('WebSocket' in globalThis)) Reflect.set(globalThis, 'WebSocket', class {});
