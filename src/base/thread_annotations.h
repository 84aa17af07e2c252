// Names for clang's thread-safety check: which lock guards a member, which lock a function needs.
// Other compilers see nothing.
#pragma once

#if defined(__clang__)
#define RYX_THREAD_ATTRIBUTE(x) __attribute__((x))
#else
#define RYX_THREAD_ATTRIBUTE(x)
#endif

// On a class: it is a lock; it is a scoped holder of a lock.
#define CAPABILITY(name) RYX_THREAD_ATTRIBUTE(capability(name))
#define SCOPED_CAPABILITY RYX_THREAD_ATTRIBUTE(scoped_lockable)

// On a member: read and written only with the lock held; the same for what a pointer points at.
#define GUARDED_BY(lock) RYX_THREAD_ATTRIBUTE(guarded_by(lock))
#define PT_GUARDED_BY(lock) RYX_THREAD_ATTRIBUTE(pt_guarded_by(lock))

// On a function: the caller holds the lock, alone or at least with others; the caller must not hold
// it.
#define REQUIRES(...) RYX_THREAD_ATTRIBUTE(requires_capability(__VA_ARGS__))
#define REQUIRES_SHARED(...) RYX_THREAD_ATTRIBUTE(requires_shared_capability(__VA_ARGS__))
#define EXCLUDES(...) RYX_THREAD_ATTRIBUTE(locks_excluded(__VA_ARGS__))

// On a function: it takes or gives back the lock.
#define ACQUIRE(...) RYX_THREAD_ATTRIBUTE(acquire_capability(__VA_ARGS__))
#define RELEASE(...) RYX_THREAD_ATTRIBUTE(release_capability(__VA_ARGS__))
#define ACQUIRE_SHARED(...) RYX_THREAD_ATTRIBUTE(acquire_shared_capability(__VA_ARGS__))
#define RELEASE_SHARED(...) RYX_THREAD_ATTRIBUTE(release_shared_capability(__VA_ARGS__))
#define TRY_ACQUIRE(...) RYX_THREAD_ATTRIBUTE(try_acquire_capability(__VA_ARGS__))

// On a function whose locking the check cannot follow. Say why beside it.
#define NO_THREAD_SAFETY_ANALYSIS RYX_THREAD_ATTRIBUTE(no_thread_safety_analysis)
